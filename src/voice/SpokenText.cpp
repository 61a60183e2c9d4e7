#include "voice/SpokenText.h"

namespace orvane::SpokenText {

bool asksBack(const QString& answer) {
    // A question is often quoted, bracketed or emphasised: "**Which one?**".
    static const QString wrapping = "\"'”’)*_`";
    for (auto last = answer.crbegin(); last != answer.crend(); ++last) {
        if (last->isSpace() || wrapping.contains(*last)) continue;
        return *last == u'?' || *last == u'？';
    }
    return false;
}

} // namespace orvane::SpokenText
