/*
 * Carries what one request knew about an open email over to the next. It copies the record in the
 * scope, compares the email on screen with the one remembered, and adds this request's letter,
 * names and addresses. The scope's own record stays as it was, so the update lives in the returned
 * value.
 */
#include "letters/LeftOpen.h"

#include "base/Text.h"
#include "letters/LetterState.h"
#include "request/RequestWords.h"
#include "screen/ComposeReader.h"
#include "screen/RecipientVouching.h"
#include "screen/WorkingApp.h"

namespace orvane {

LeftOpen LeftOpen::after(const RequestScope& scope, bool sent) {
    auto open = scope->part<LeftOpen>();
    const auto& context = scope->context;
    const auto& task = scope->part<ScreenTask>();
    const auto& state = scope->part<LetterState>();
    auto email = task.last ? ComposeReader::currentEmail(*task.last, task) : std::nullopt;
    if (email) {
        auto button = task.last->element(*email->send)->node;
        auto draft = ComposeReader::draft(*email->send, *task.last, SendKind::email, task);
        // The same email is known by its Send button or, if that node changed, by the earlier
        // letter in its body. The check for an empty letter matters because every text contains
        // the empty one.
        bool isSame = open.email == button || (!open.letter.isEmpty() && draft.body.contains(open.letter));
        // People named for another email do not count for this one.
        if (open.email && !isSame) open = {};
        open.email = button;
        open.window = task.last->elements.front().node.handle();
        open.app = scope->part<WorkingApp>().app;
        auto answered = RecipientVouching::answeredByApp(draft, *task.last, scope);
        open.answered.insert(answered.begin(), answered.end());
    }
    // Sending ends the letter but keeps the names and shown addresses gathered so far. A request
    // that wrote nothing keeps the earlier letter and readers.
    if (sent) {
        open.answered.clear();
        open.letter.clear();
        open.email.reset();
    } else if (!state.written.isEmpty()) {
        open.letter = state.written;
        open.readers = state.readers;
    }
    open.named.insert(context.named.begin(), context.named.end());
    open.aliases.insert(context.aliases.begin(), context.aliases.end());
    open.chips.insert(task.letter.chips.begin(), task.letter.chips.end());
    open.shownWithAddress.insert(task.shownWithAddress.begin(), task.shownWithAddress.end());
    for (const auto& text : context.read()) {
        if (!Text::isLongerThan(text, 200) && !RequestWords::emails(text).empty())
            open.shownWithAddress.insert(text);
    }
    return open;
}

} // namespace orvane
