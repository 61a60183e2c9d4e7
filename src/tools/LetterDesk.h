// The loop asks this about the e-mail of a request before it accepts an answer. The letter tools implement it.
#pragma once

#include "request/RequestScope.h"
#include "tools/ToolCall.h"

namespace orvane {

class LetterDesk {
public:
    virtual ~LetterDesk() = default;

    // The call that writes a letter that the person asked for and that is still missing.
    virtual Task<std::optional<ToolCall>> letterStillToWrite(RequestScope scope, bool sent) = 0;
    // The letter is written and the person wants it sent, but nothing was proposed or sent.
    virtual bool readyToShow(const RequestScope& scope, bool proposed, bool sent) = 0;
    // Tells the model what is missing.
    virtual std::optional<QString> unfinished(const RequestScope& scope, bool proposed, bool sent) = 0;
    // The arguments for the send tool, so that the person is shown the open e-mail. Absent if its Send button is not found.
    virtual Task<std::optional<JsonObject>> proposal(RequestScope scope) = 0;
};

} // namespace orvane
