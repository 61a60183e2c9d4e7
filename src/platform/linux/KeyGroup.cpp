/*
 * Reads one group of a key file into a map, and looks up values there by key. Translations stay
 * under their full key, such as "Name[vi]", and those for other languages are dropped while
 * reading, so a lookup can find only what the constructor kept.
 */
#include "platform/linux/KeyGroup.h"

#include <QLocale>

namespace orvane {

// Whether this desktop reads the key: "Name" and "Name[vi]" always, "Name[pt_BR]" only in Brazil.
static bool isOurs(QLatin1StringView key) {
    static const auto locale = QLocale::system().name().toLatin1();
    static const auto language = locale.left(locale.indexOf('_'));
    if (!key.endsWith(']')) return true;
    auto tag = key.sliced(key.indexOf('[') + 1).chopped(1);
    return tag == QLatin1StringView("vi") || tag == QLatin1StringView(locale)
           || tag == QLatin1StringView(language);
}

// Most lines of most files are translations, so they are skipped without being converted.
KeyGroup::KeyGroup(const QByteArray& text, const QString& name) {
    auto header = ("[" + name + "]").toLatin1();
    bool inside = false;
    for (auto line : qTokenize(QLatin1StringView(text), u'\n')) {
        // Any other header ends the group; the same header again continues it.
        if (line.startsWith('[')) inside = line.trimmed() == QLatin1StringView(header);
        m_exists |= inside;
        auto equals = inside && !line.startsWith('#') ? line.indexOf('=') : -1;
        if (equals < 0) continue;
        // Only the first "=" separates: "Exec=env A=1 app" gives "env A=1 app".
        auto key = line.first(equals).trimmed(), value = line.sliced(equals + 1).trimmed();
        // The first of duplicate keys wins, as emplace() replaces nothing.
        if (isOurs(key)) m_entries.emplace(key, QString::fromUtf8(value.data(), value.size()));
    }
}

QString KeyGroup::value(const QString& key) const {
    auto found = m_entries.find(key);
    return found == m_entries.end() ? QString() : found->second;
}

// On "pt_BR", tries "Name[pt_BR]", "Name[pt]", then "Name"; an empty translation counts as
// missing.
QString KeyGroup::localized(const QString& key) const {
    auto locale = QLocale::system().name();
    for (const auto& language : {locale, locale.section('_', 0, 0)}) {
        auto text = value(key + "[" + language + "]");
        if (!text.isEmpty()) return text;
    }
    return value(key);
}

} // namespace orvane
