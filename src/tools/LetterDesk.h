// What the loop asks about the e-mail that a request wants written, before it accepts an answer. The letter tools
// know.
#pragma once

#include "request/RequestScope.h"
#include "tools/ToolCall.h"

namespace orvane {

class LetterDesk {
public:
    virtual ~LetterDesk() = default;

    // The call that writes a letter that the person asked for and that nobody wrote yet.
    virtual Task<std::optional<ToolCall>> letterStillToWrite(RequestScope scope, bool sent) = 0;
    // The letter is written, the person wants it sent, and nothing was proposed or sent.
    virtual bool readyToShow(const RequestScope& scope, bool proposed, bool sent) = 0;
    // Tells the model what is missing.
    virtual std::optional<QString> unfinished(const RequestScope& scope, bool proposed, bool sent) = 0;
    // With what to call the tool that sends, so that the person is shown the open e-mail; nothing where its Send button is
    // not found.
    virtual Task<std::optional<JsonObject>> proposal(RequestScope scope) = 0;
};

} // namespace orvane
