#include "request/Understanding.h"

#include "request/RequestWords.h"

namespace orvane {

bool Understanding::onlyAsks() const {
    return steps.size() < 2 && !send && !writesForPerson && RequestWords::isQuestion(task);
}

} // namespace orvane
