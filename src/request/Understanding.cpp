#include "request/Understanding.h"

#include "base/Text.h"
#include "request/RequestWords.h"

namespace orvane {

bool Understanding::onlyAsks() const {
    // "Hey, could you mute it?" is an order.
    static const auto polite =
        RequestWords::wholeWords("(?:can|could|will|would) you|được (?:không|chứ)|giúp|giùm|hộ");
    return steps.size() < 2 && !send && !writesForPerson && RequestWords::isQuestion(task)
           && !Text::lower(task).contains(polite);
}

} // namespace orvane
