#include "request/Understanding.h"

#include "base/Text.h"
#include "request/RequestWords.h"

#include <QRegularExpression>

namespace orvane {

bool Understanding::onlyAsks() const {
    // "Hey, could you mute it?" is an order.
    static const QRegularExpression polite(
        "\\b(?:(?:can|could|will|would) you|được (?:không|chứ)|giúp|giùm|hộ)\\b",
        QRegularExpression::UseUnicodePropertiesOption);
    return steps.size() < 2 && !send && !writesForPerson && RequestWords::isQuestion(task)
           && !Text::lower(task).contains(polite);
}

} // namespace orvane
