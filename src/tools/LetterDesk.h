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
    virtual std::optional<ToolCall> letterStillToWrite(const RequestScope& scope, bool sent) = 0;
    // The letter is written, the person wants it sent, and nothing was proposed or sent.
    virtual bool readyToShow(const RequestScope& scope, bool proposed, bool sent) = 0;
    // Tells the model what is missing.
    virtual std::optional<QString> unfinished(const RequestScope& scope, bool proposed, bool sent) = 0;
    // The call that shows the open e-mail to the person before it is sent; nothing where its Send button is not found.
    virtual Task<std::optional<ToolCall>> proposal(RequestScope scope) = 0;
};

} // namespace orvane
