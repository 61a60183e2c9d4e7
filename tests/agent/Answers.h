// The answers in data/claims.txt, or in another file there, by the headline under which they stand.
#pragma once

#include "base/Files.h"

#include <QStringList>

#include <gtest/gtest.h>

namespace orvane::Answers {

inline QStringList under(const QString& headline, const QString& file = "claims.txt") {
    auto all = QString::fromUtf8(Files::read(TEST_DATA "/" + file).value_or(""));
    auto answers =
        all.section("== " + headline + "\n", 1).section("\n==", 0, 0).split('\n', Qt::SkipEmptyParts);
    EXPECT_FALSE(answers.isEmpty()) << qPrintable(headline);
    return answers.replaceInStrings("\\n", "\n");
}

} // namespace orvane::Answers
