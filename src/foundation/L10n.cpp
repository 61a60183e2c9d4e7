#include "foundation/L10n.h"

#include <QHash>

namespace orvane {

struct Entry {
    QString name, english, vietnamese;
};

static const std::vector<Entry>& entries() {
    static const std::vector<Entry> entries = {
#define ORVANE_TEXT(key, english, vietnamese)                                                                \
    {QStringLiteral(#key), QStringLiteral(english), QStringLiteral(vietnamese)},
#include "foundation/Texts.inc"
#undef ORVANE_TEXT
    };
    return entries;
}

QString L10n::text(Key key, AppLanguage language) {
    const auto& entry = entries()[size_t(key)];
    return language == AppLanguage::en ? entry.english : entry.vietnamese;
}

QString L10n::format(Key key, AppLanguage language, const JsonArray& arguments) {
    auto pattern = text(key, language);
    QString filled;
    auto argument = arguments.begin();
    for (qsizetype at = 0; at < pattern.size(); ++at) {
        bool isPlaceholder = pattern[at] == '%' && at + 1 < pattern.size()
                             && (pattern[at + 1] == 's' || pattern[at + 1] == 'd');
        if (isPlaceholder && argument != arguments.end()) {
            filled += (argument++)->auditDescription();
            ++at;
        } else {
            filled += pattern[at];
        }
    }
    return filled;
}

QString L10n::name(Key key) { return entries()[size_t(key)].name; }

std::optional<L10n::Key> L10n::key(const QString& name) {
    static const auto byName = [] {
        QHash<QString, Key> byName;
        for (size_t i = 0; i < entries().size(); ++i) byName.insert(entries()[i].name, Key(i));
        return byName;
    }();
    auto found = byName.find(name);
    if (found == byName.end()) return std::nullopt;
    return *found;
}

} // namespace orvane
