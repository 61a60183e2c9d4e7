// Reads a model's reply as a tool call, with every parser for one.
#include "tools/ReplyCleaner.h"
#include "tools/ToolCallParser.h"

#include "support/Fuzz.h"

#include <cstdlib>

namespace orvane {

void fuzz(QByteArrayView input) {
    auto reply = QString::fromUtf8(input);
    ReplyCleaner::isInsideThinking(reply);
    auto cleaned = ReplyCleaner::withoutThinking(reply);
    for (const auto& text : {reply, cleaned}) {
        auto call = ToolCallParser::parse(text);
        if (call && call->name.isEmpty()) std::abort();
        ToolCallParser::cutOffAnswer(text);
        auto answer = ToolCallParser::partialAnswer(text);
        if (answer && !(ToolCallParser::isAnswerCall(text) && answer->isValidUtf16())) std::abort();
    }
}

} // namespace orvane
