#include "screen/ReadBack.h"

#include "base/Text.h"

namespace orvane {

QString ReadBack::normalized(const QString& text) {
    auto form = Text::lower(text);
    for (char16_t mark : {u'\u202A', u'\u202C', u'\u200E', u'\u200F'}) form.remove(QChar(mark));
    // No-break spaces are blanks to this too.
    return form.simplified();
}

} // namespace orvane
