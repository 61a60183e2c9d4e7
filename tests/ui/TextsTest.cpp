/*
 * Gathers the text keys that the QML sources name, as `Texts.key` or as a quoted string that
 * begins with chatChip, and expects L10n to know each of them.
 */
#include "foundation/L10n.h"

#include <gtest/gtest.h>

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

namespace orvane {
namespace {

// A misspelt key would be an empty place on the screen.
TEST(Texts, EveryTextThatAViewNamesExists) {
    static const QRegularExpression key(R"re(\bTexts\.(\w+)|"(chatChip\w+)")re");
    int found = 0;
    QDirIterator views(UI_SOURCES, {"*.qml"}, QDir::Files, QDirIterator::Subdirectories);
    while (views.hasNext()) {
        QFile view(views.next());
        ASSERT_TRUE(view.open(QIODevice::ReadOnly));
        auto keys = key.globalMatch(view.readAll());
        while (keys.hasNext()) {
            QString name = keys.next().captured(0).remove("Texts.").remove('"');
            EXPECT_TRUE(L10n::key(name)) << qPrintable(view.fileName() + ": " + name);
            ++found;
        }
    }
    // With a wrong directory or pattern the loop would check nothing and still pass.
    EXPECT_GT(found, 20);
}

} // namespace
} // namespace orvane
