// Checks what a request's letter still lacks.

#include "letters/Letters.h"

#include "letters/LetterState.h"
#include "screen/ComposeReader.h"

namespace orvane {

// A file is lacking while none is attached and `fileFor` still finds one for the current readers.
// `otherHasFile` is passed along because an earlier letter of the same request may already carry
// the file.
static bool lacksFile(const RequestScope& scope) {
    const auto& state = scope->part<LetterState>();
    return scope->part<ScreenTask>().letter.attached.empty()
           && LetterRequest::fileFor(state.readers, scope->context.asked, scope->part<Understanding>(),
                                     state.otherHasFile);
}

static bool wantsLetter(const RequestScope& scope) {
    return LetterRequest::wantsLetter(scope->context.asked, scope->part<Understanding>());
}

static bool wantsSent(const RequestScope& scope) {
    return LetterRequest::wantsSent(scope->context.asked, scope->part<Understanding>());
}

// Checks the request's own state first and asks about the screen last, since that check has to
// wait. The call carries the person's whole words as `about`; `write` works out the recipient from
// them or from the request's understanding.
Task<std::optional<ToolCall>> Letters::letterStillToWrite(RequestScope scope, bool sent) {
    const auto& task = scope->part<ScreenTask>();
    if (sent || task.letter.isWritten || task.letter.refusedToAttach || !wantsLetter(scope)
        || lacksFile(scope))
        co_return std::nullopt;
    // Only the model can tell whether the person means the e-mail that they began.
    bool isPersons = co_await m_email.isBegunByPerson(scope);
    if (isPersons) co_return std::nullopt;
    co_return ToolCall{"write_email", {{"about", scope->context.asked}}};
}

// `OpenEmail::put` sets `isWritten` after it has read the message back from the field, so a letter
// that was typed but not kept by the app is not shown here.
bool Letters::readyToShow(const RequestScope& scope, bool proposed, bool sent) {
    const auto& task = scope->part<ScreenTask>();
    return !sent && !proposed && task.letter.isWritten && !task.letter.refusedToAttach && !lacksFile(scope)
           && wantsSent(scope);
}

// Returns one next step at a time, in the order file, letter, sending. Nothing means that there is
// no objection to the answer.
std::optional<QString> Letters::unfinished(const RequestScope& scope, bool proposed, bool sent) {
    const auto& task = scope->part<ScreenTask>();
    if (sent || task.letter.refusedToAttach) return {};
    if (lacksFile(scope)) {
        return "Not done yet: the person asked for a file to go with this email and none is attached. Call "
               "attach_file with the file's name as they said it — before write_email, which writes from "
               "what the file says.";
    }
    // An e-mail that is already proposed ends the reminders from here on, but not the one about a
    // missing file above.
    if (!task.letter.isWritten) {
        if (proposed || !wantsLetter(scope)) return {};
        return "Not done yet: the person asked for this email to be written for them. Call write_email with "
               "what it is for and the facts they gave; it writes the subject and the message into the open "
               "email. Then propose_send.";
    }
    if (proposed || !wantsSent(scope)) return {};
    return "Not done yet: the email is written and the person asked for it to be sent. Call propose_send "
           "with the number of its Send button; they approve it on screen.";
}

// An empty object and nothing differ: the first proposes without arguments, the second proposes
// nothing. The look also stores the Send button in `ScreenTask`.
Task<std::optional<JsonObject>> Letters::proposal(RequestScope scope) {
    // Without a number, propose_send takes the written e-mail, and the model's numbers stay valid.
    bool isThere = co_await m_email.findsWritten(scope);
    co_return isThere ? std::optional(JsonObject()) : std::nullopt;
}

} // namespace orvane
