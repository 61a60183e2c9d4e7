#include "request/Understanding.h"

#include "base/Text.h"
#include "request/RequestWords.h"

namespace orvane {

bool Understanding::onlyAsks() const {
    // "Hey, could you mute it?" is an order, and "Tell what is open and close it" ends with one.
    static const auto orders = RequestWords::wholeWords(
        "(?:can|could|will|would) you|and|then|được (?:không|chứ)|giúp|giùm|hộ|và|rồi");
    return steps.size() < 2 && !send && !writesForPerson && RequestWords::isQuestion(task)
           && !Text::lower(task).contains(orders);
}

} // namespace orvane
