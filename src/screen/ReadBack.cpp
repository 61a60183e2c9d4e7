#include "screen/ReadBack.h"

#include "base/Text.h"

namespace orvane {

QString ReadBack::normalized(const QString& text) {
    auto form = Text::lower(text);
    for (char16_t mark : {u'\u202A', u'\u202C', u'\u200E', u'\u200F'}) form.remove(QChar(mark));
    // This also turns no-break spaces into blanks.
    return form.simplified();
}

} // namespace orvane
