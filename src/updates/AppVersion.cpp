/*
 * Turns a release text into three numbers that compare in order, dropping one leading "v" and all
 * from the first hyphen on.
 */
#include "updates/AppVersion.h"

#include <QStringList>

#include <algorithm>

namespace orvane {

std::optional<AppVersion> AppVersion::parse(const QString& text) {
    auto number = text.trimmed();
    if (number.startsWith('v', Qt::CaseInsensitive)) number.remove(0, 1);
    auto pieces = number.section('-', 0, 0).split('.');
    // `places` has three entries, so a fourth piece would make the loop write past its end.
    if (pieces.size() > 3) return {};
    AppVersion version;
    qint64* places[] = {&version.major, &version.minor, &version.patch};
    for (int i = 0; i < pieces.size(); ++i) {
        bool isNumber = false;
        *places[i] = pieces[i].toLongLong(&isNumber);
        // Qt also accepts blanks and signs around a number.
        bool isPlain =
            std::ranges::all_of(pieces[i], [](QChar c) { return c == '+' || (c >= '0' && c <= '9'); });
        if (!isNumber || !isPlain) return {};
    }
    return version;
}

} // namespace orvane
