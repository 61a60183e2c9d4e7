/*
 * Finds the e-mail that belongs to the request's letter, fills in its recipient, subject and
 * message, and reads the text that it answers. An e-mail is recognized by the readers, addresses
 * and text in `LetterState`, so those must be set before a method here looks for it. The main path
 * is `put`: it opens or finds the e-mail, asks whether the text may go to the page, fills the
 * fields, and reads the message back. The outcome goes into `LetterState` and into `isWritten` of
 * `ScreenTask`, which `Letters` consults to decide what is still to do.
 */
#include "letters/OpenEmail.h"

#include "base/Text.h"
#include "letters/LeftOpen.h"
#include "letters/LetterRequest.h"
#include "letters/LetterState.h"
#include "request/RequestWords.h"
#include "screen/ComposeReader.h"
#include "screen/ReadBack.h"
#include "screen/ScreenChecks.h"
#include "screen/WindowText.h"
#include "screen/WorkingApp.h"
#include "tools/Leaving.h"

#include <algorithm>

namespace orvane {

// Built anew for each use, as `put` changes the written text and a change of readers replaces the
// rest.
static OwnEmail::Wanted letterOf(const RequestScope& scope) {
    const auto& state = scope->part<LetterState>();
    return {.readers = state.readers, .addresses = state.addresses, .text = state.written};
}

// Does nothing when the request already has a window of its own, so a second call in the same
// request keeps the window that the first one chose.
Task<> OpenEmail::returnToLeft(RequestScope scope) {
    const auto& left = scope->part<LeftOpen>();
    if (!left.email || !left.app || scope->part<ScreenTask>().ownWindow) co_return;
    auto now = co_await m_own.look(scope);
    auto app = m_screen.targetApp(scope);
    // Another e-mail in view wins over the one left open. A mere control for composing counts just
    // in a different app, because the app that was left may show one beside the e-mail.
    bool isElsewhere = now
                       && (ComposeReader::currentEmail(*now, scope->part<ScreenTask>())
                           || (app != left.app && ComposeReader::composeControl(*now)));
    // The e-mail may have been closed since. Reading its node tells, and without an answer the
    // request's app and window stay as they are.
    auto there = co_await left.email->read();
    if (isElsewhere || !there) co_return;
    scope->part<WorkingApp>() = {.app = left.app};
    auto others = co_await m_screen.windows(scope);
    // Without this, the left window would stand both as the request's own window and among the
    // others.
    std::erase(others, left.window);
    scope->part<ScreenTask>().ownWindow = {left.window, std::move(others)};
}

Task<> OpenEmail::makeRoom(RequestScope scope) { co_await m_own.open(letterOf(scope), scope); }

// The Send button is taken from this fresh look, as `send` is an index into one snapshot. When no
// e-mail is found, the button noted earlier stays.
Task<bool> OpenEmail::findsWritten(RequestScope scope) {
    auto now = co_await m_own.look(scope);
    auto email = now ? OwnEmail::in(*now, letterOf(scope), scope) : std::nullopt;
    if (email) scope->part<ScreenTask>().letter.sendButton = now->element(*email->send)->node;
    co_return email.has_value();
}

// A failed look counts as "not begun", so `letterStillToWrite` then goes on to propose the letter.
Task<bool> OpenEmail::isBegunByPerson(RequestScope scope) {
    auto now = co_await m_own.look(scope);
    co_return (now && OwnEmail::isBegunByPerson(*now, scope));
}

// ---- Writing

// The writer's report; nothing on failure. Looks again first, as the previous text may have redrawn the window.
Task<std::optional<QString>> OpenEmail::fill(Element field, QString text, RequestScope scope,
                                             FieldWriter::Old old) {
    auto now = co_await m_own.look(scope);
    // The index in `field` belongs to an older snapshot and may now point at something else. If
    // the field is not found again, nothing is typed.
    const auto* there = now ? ScreenChecks::redrawn(field, *now) : nullptr;
    if (!there) co_return std::nullopt;
    auto result = co_await m_writer.fill(there->index, now, text, scope, old);
    // The writer can return a result without having put any text in. Its output is then dropped,
    // and the caller sees a failure.
    if (!result.deeds.contains(Deed::text)) co_return std::nullopt;
    co_return result.output;
}

// An app may keep only a part of a text, or add its own below.
Task<bool> OpenEmail::holds(Element field, QString text, RequestScope scope) {
    auto now = co_await m_own.look(scope);
    const auto* there = now ? ScreenChecks::redrawn(field, *now) : nullptr;
    if (!there) co_return false;
    // Reads the live node instead of the value in the snapshot, which may be older than the
    // typing.
    auto facts = co_await FieldWriter::fieldFor(*there, *now).node.read();
    // Asks for containment, not equality, because the person's signature or the answered letter
    // may stand below. A text that the app cut short fails the test.
    co_return (facts && ReadBack::normalized(facts->value.value_or("")).contains(ReadBack::normalized(text)));
}

static const ScreenSnapshot::Element* field(const ComposeReader::ComposeArea& email, const Phrases& words,
                                            const ScreenSnapshot& look) {
    // The first field with a matching label wins. The result points into `look`, which must
    // therefore outlive it.
    auto found =
        std::ranges::find_if(email.fields, [&](int one) { return words.isIn(look.element(one)->label()); });
    return found == email.fields.end() ? nullptr : look.element(*found);
}

// "Cc" may stand before "To".
static const ScreenSnapshot::Element* recipientField(const ComposeReader::ComposeArea& email,
                                                     const ScreenSnapshot& look) {
    static const Phrases copies{"cc", "bcc"};
    auto others = email;
    // Works on a copy, so the caller's `email` keeps its fields for copies.
    std::erase_if(others.fields, [&](int one) { return copies.isIn(look.element(one)->label()); });
    return field(others, ComposeReader::recipientWords, look);
}

static bool goesOn(const ScreenSnapshot::Element& subject) {
    return OwnEmail::goesOn(subject.value.value_or(""));
}

// The part of `text` after `beginning`, whatever blanks the app put between words; nothing if `text` begins otherwise.
static std::optional<QString> textAfter(const QString& beginning, const QString& text) {
    qsizetype i = 0;
    for (auto letter : beginning) {
        // Blanks are skipped on both sides, so only the other characters must agree. "Hello all,"
        // matches "Hello", two line breaks and "all,".
        if (letter.isSpace()) continue;
        while (i < text.size() && text[i].isSpace()) ++i;
        if (i == text.size() || text[i++] != letter) return {};
    }
    // The match must end at a blank or at the end of the text. With the beginning "See you", the
    // text "See you soon" gives "soon", but "See yours" gives nothing.
    if (i < text.size() && !text[i].isSpace()) return {};
    return text.sliced(i).trimmed();
}

// The text in the message field that Orvane did not write, and whether it fills the field.
struct Theirs {
    QString text;
    // False when a text of the agent was recognized at the start of the field and `text` is just
    // what follows it.
    bool isAll = true;
};
// Compares the field with the letter as last written, then with the texts in `begun`; the first
// that opens the field decides. If "Hello all" was written and the field holds "Hello all", a gap
// and "Best wishes", the result is "Best wishes" with `isAll` false.
static Theirs theirs(const ScreenSnapshot::Element& message, const ScreenSnapshot& look,
                     const RequestScope& scope) {
    const auto& task = scope->part<ScreenTask>();
    const auto& field = FieldWriter::fieldFor(message, look);
    auto text = field.value.value_or("").trimmed();
    std::vector<QString> own{scope->part<LetterState>().written};
    for (const auto& one : task.letter.begun) own.push_back(one.text);
    for (const auto& one : own) {
        auto rest = one.trimmed().isEmpty() ? std::nullopt : textAfter(one, text);
        if (rest) return {*rest, false};
    }
    // A field that the task has typed into counts as the agent's even if no known text opens it,
    // and `put` then replaces its content. In an untouched field the whole value is the person's.
    return task.typedInto(field.node) ? Theirs() : Theirs{text};
}

Task<ToolResult> OpenEmail::put(LetterTools::Letter letter, Author author, RequestScope scope) {
    auto& task = scope->part<ScreenTask>();
    // Cleared first, so that each early return below leaves the letter marked as not written.
    task.letter.isWritten = false;
    auto look = co_await m_own.open(letterOf(scope), scope);
    auto email = look ? OwnEmail::in(*look, letterOf(scope), scope) : std::nullopt;
    if (!email) {
        co_return ToolResult::failed(
            "NOT WRITTEN INTO AN EMAIL: no email is open. The letter is ready and kept. Open a new email "
            "(look_at_screen, click Compose or New message), fill in the recipient, then call write_email "
            "again to put it in. start_conversation opens one too.");
    }
    const auto* body = ComposeReader::messageField(*email, *look);
    auto site = body ? look->siteOf(body->index) : QString();
    // Must come before the first `fill`, as the page would read the text while it is being typed.
    // An empty answer means that there is nothing to ask; a place without a site skips the
    // question.
    auto leaves = site.isEmpty() ? QString() : Leaving::question({site, letter.message}, scope);
    if (!leaves.isEmpty()) {
        co_return ToolResult::failed(
            "NOT WRITTEN INTO THE EMAIL: the page reads it at once, and the person has not agreed to this: "
            + leaves + " Write this subject and message with fill; they are asked first.\nSubject: "
            + letter.subject + "\n\n" + letter.message);
    }

    std::vector<QString> filled;
    auto addresses = scope->part<LetterState>().addresses;
    const auto* recipient = recipientField(*email, *look);
    // Shows the e-mail as it was before filling. Recipients already there are left alone, and
    // further down they can tell who the readers are.
    auto draft = ComposeReader::draft(*email->send, *look, SendKind::email, task);
    if (recipient && !addresses.empty() && draft.recipients.empty()) {
        auto done = co_await fill(*recipient, Text::joined(addresses, ", "), scope);
        if (done) filled.push_back("the recipient");
    }
    const auto* subject = field(*email, ComposeReader::subjectWords, *look);
    // An e-mail without a subject field is treated as an answer too. An answer keeps its subject
    // unless the person gave one that it does not contain: with "Re: Lunch" on screen, "lunch"
    // changes nothing and "Dinner" replaces it. An empty subject is contained in any text, so it
    // replaces nothing.
    bool isAnswer = !subject || goesOn(*subject);
    // "Re: Lunch" already has the subject "Lunch".
    bool isAbout =
        isAnswer && author == Author::person
        && !Text::fold(subject ? subject->value.value_or("") : "").contains(Text::fold(letter.subject));
    if (subject && !letter.subject.isEmpty() && (!isAnswer || isAbout)) {
        auto done = co_await fill(*subject, letter.subject, scope);
        if (done) filled.push_back("the subject");
    } else if (isAnswer) {
        // The report below must name the subject that the e-mail really has, not the one that was
        // composed but not used.
        letter.subject = subject ? subject->value.value_or("") : QString();
    }
    std::optional<QString> written;
    if (const auto* message = ComposeReader::messageField(*email, *look)) {
        // Keep the answered letter, the person's signature and their own text below.
        auto there = theirs(*message, *look, scope);
        bool keepsOld = !there.text.isEmpty();
        // There are three cases. An empty field is simply filled. A field that is all the person's
        // is kept below by the writer. A field that opens with an earlier letter is replaced as a
        // whole, with the person's rest appended to the new text by hand, so that the old letter
        // goes and the rest stays.
        auto old = keepsOld && there.isAll ? FieldWriter::Old::keptBelow : FieldWriter::Old::replaced;
        auto text = letter.message + (keepsOld && !there.isAll ? "\n\n" + there.text : "");
        written = co_await fill(*message, text, scope, old);
        // Checks the message alone, without the rest appended to it. `isWritten` thus needs both
        // the writer's report and the text found in the field.
        if (written) task.letter.isWritten = co_await holds(*message, letter.message, scope);
    }

    auto text = "Subject: " + letter.subject + "\n\n" + letter.message;
    ToolResult result;
    if (task.letter.isWritten) {
        auto& state = scope->part<LetterState>();
        // The letter is in the e-mail, so it need not wait any longer. After a failure it stays in
        // `waiting`, and the next `write_email` puts the same letter in without composing it
        // again.
        state.waiting.reset();
        state.written = letter.message;
        // When the request named no reader, the recipients found in the e-mail stand in. Later
        // calls compare against them to notice a letter to somebody else.
        if (state.readers.empty())
            state.readers = LetterRequest::readers(Text::joined(draft.recipients, " "), scope->context.asked);
        filled.push_back("the message");
        auto what =
            author == Author::person ? "the person's own words, as given," : Text::joined(filled, " and ");
        // `written` has a value here, because `isWritten` is set only after a successful `fill`.
        result = ToolResult::ok("WROTE " + what + " into the open email:\n" + text + "\n\n" + *written);
    } else {
        // `filled` does not list the message here, even if it was typed but not found again on
        // reading back. The whole letter goes into the result, so the model can fill it in itself.
        result = ToolResult::failed((filled.empty()
                                         ? "Could not fill the email; filled: nothing"
                                         : "Could not fill all of it; filled: " + Text::joined(filled, ", "))
                                    + ". Fill in this subject and message:\n" + text);
    }
    co_return co_await WindowText::after(result, m_screen, m_clock, scope);
}

// ---- Reading

static QString textAround(const ComposeReader::ComposeArea& email, const ScreenSnapshot& look) {
    std::vector<QString> lines;
    for (const auto& one : look.elements) {
        // A field covers the elements from its own index up to, but not including, `end`: a field
        // at 10 with `end` 14 leaves out 10 to 13. That keeps the reply's own text out of the
        // answered one.
        bool isInField = std::ranges::any_of(email.fields, [&](int field) {
            return one.index >= field && one.index < look.element(field)->end;
        });
        auto text = one.name().trimmed();
        // Single characters, such as separators or icons shown as text, are dropped.
        if (one.role == Role::staticText && !isInField && Text::isLongerThan(text, 1)) lines.push_back(text);
    }
    return Text::joined(lines, "\n");
}

Task<QString> OpenEmail::subject(RequestScope scope) {
    auto now = co_await m_own.look(scope);
    auto email = now ? OwnEmail::in(*now, letterOf(scope), scope) : std::nullopt;
    const auto* subject = email ? field(*email, ComposeReader::subjectWords, *now) : nullptr;
    co_return subject ? subject->value.value_or("") : QString();
}

// There are three sources. Without a subject field, the reply stands inside the conversation, so
// the text around it is taken. With a subject that goes on from an earlier one, the quoted text in
// the message field is used, and failing that the look from before the e-mail opened. A fresh
// subject yields nothing.
Task<std::optional<Understanding::Material>> OpenEmail::answered(RequestScope scope) {
    auto now = co_await m_own.look(scope);
    auto email = now ? OwnEmail::in(*now, letterOf(scope), scope) : std::nullopt;
    if (!email) co_return std::nullopt;
    QString text;
    const auto* subject = field(*email, ComposeReader::subjectWords, *now);
    const auto* message = ComposeReader::messageField(*email, *now);
    if (!subject) {
        text = textAround(*email, *now);
    } else if (message && goesOn(*subject)) {
        text = theirs(*message, *now, scope).text;
        // Some pages quote nothing and close the e-mail that is answered.
        const auto& before = scope->part<ScreenTask>().letter.before;
        // Takes what follows the first colon: "Re: Lunch" gives "Lunch". The earlier look is used
        // only if it contains this, so that an unrelated page is not taken for the answered
        // e-mail.
        auto about = subject->value.value_or("").section(':', 1).trimmed();
        if (text.isEmpty() && before && WindowText::text(*before, WindowText::Scope::full).contains(about))
            text = textAround({}, *before);
    }
    // Fewer than 40 characters are too little to be a letter worth answering from.
    if (!Text::isLongerThan(text, 39)) co_return std::nullopt;
    // The text on screen may come from somebody else, so the request is marked before the text is
    // passed on.
    scope->context.markTainted();
    co_return Understanding::Material{
        .name = "the email being answered, as on screen", .kind = "email", .text = Text::last(text, 6000)};
}

} // namespace orvane
