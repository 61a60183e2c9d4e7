#include "request/Understanding.h"

#include "base/Text.h"
#include "request/RequestWords.h"

namespace orvane {

bool Understanding::onlyAsks() const {
    // "Hey, could you mute it?" is an order.
    static const auto orders =
        RequestWords::wholeWords("(?:can|could|will|would) you|được (?:không|chứ)|giúp|giùm|hộ");
    if (steps.size() > 1 || send || writesForPerson || Text::lower(task).contains(orders)) return false;
    // "What is the total? Put it in", "Tell what is open and close it": the last part is an order.
    static const QRegularExpression parts(R"((?<=[.!?])\s+|\b(?:and|then|và|rồi)\b)",
                                          QRegularExpression::UseUnicodePropertiesOption);
    auto asks = [](const QString& part) {
        return Text::words(part).empty() || RequestWords::isQuestion(part);
    };
    return !task.isEmpty() && std::ranges::all_of(task.split(parts), asks);
}

} // namespace orvane
