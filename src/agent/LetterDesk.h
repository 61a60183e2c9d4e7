// What the loop asks about the e-mail that a request wants written, before it accepts an answer. The letter tools
// know.
#pragma once

#include "request/RequestScope.h"

namespace orvane {

class LetterDesk {
public:
    virtual ~LetterDesk() = default;

    // What a letter is to be about that the person asked for and that nobody wrote yet.
    virtual std::optional<QString> letterStillToWrite(const RequestScope& scope, bool sent) = 0;
    // The letter is written, the person wants it sent, and nothing was proposed or sent.
    virtual bool readyToShow(const RequestScope& scope, bool proposed, bool sent) = 0;
    // Tells the model what is missing.
    virtual std::optional<QString> unfinished(const RequestScope& scope, bool proposed, bool sent) = 0;
    // The number of the open e-mail's Send button on the screen.
    virtual Task<std::optional<qint64>> openEmailSendButton(RequestScope scope) = 0;
};

} // namespace orvane
