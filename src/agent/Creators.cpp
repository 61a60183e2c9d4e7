#include "agent/Creators.h"

#include "base/Text.h"

#include <QStringList>

#include <algorithm>

namespace orvane {

Creators Creators::ofThisBuild() {
    Creators creators;
    for (const auto& name : QString(ORVANE_CREATORS).split(',', Qt::SkipEmptyParts)) {
        creators.names.push_back(name.trimmed());
    }
    return creators;
}

QString Creators::joined(AppLanguage language) const {
    return Text::joined(names, language == AppLanguage::vi ? " và " : " and ");
}

bool Creators::firstNameIn(const QString& text) const {
    auto words = Text::words(Text::lower(text));
    return std::any_of(names.begin(), names.end(), [&](const QString& name) {
        auto first = Text::lower(name.section(' ', 0, 0));
        return std::any_of(words.begin(), words.end(),
                           [&](const QString& word) { return word == first || word == Text::fold(first); });
    });
}

} // namespace orvane
