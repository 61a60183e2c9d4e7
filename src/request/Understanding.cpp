#include "request/Understanding.h"

#include "base/Text.h"
#include "request/RequestWords.h"

namespace orvane {

bool Understanding::onlyAsks() const {
    // "Hey, could you mute it?" is an order, and "Tell what is open and close it" ends with one.
    static const auto orders = RequestWords::wholeWords(
        "(?:can|could|will|would) you|and|then|được (?:không|chứ)|giúp|giùm|hộ|và|rồi(?!\\W*$)");
    if (steps.size() > 1 || send || writesForPerson || Text::lower(task).contains(orders)) return false;
    // "What is the total? Put it in."
    static const QRegularExpression ends(R"((?<=[.!?])\s+)");
    return std::ranges::all_of(task.trimmed().split(ends), RequestWords::isQuestion);
}

} // namespace orvane
