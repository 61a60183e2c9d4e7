/*
 * Finds the e-mail on the screen that a request may write its letter into, or opens a new one.
 * in() picks from one look: first the e-mail this request is bound to by its Send button, then one
 * that already holds the letter's text, then one that is free and not meant for other readers.
 * open() reuses what in() finds; otherwise it presses a compose button and waits for an e-mail
 * that was not there before. Both ways end in keepTo(), which stores the Send button and the
 * window in the request's ScreenTask, where the next in() finds the button again.
 */
#include "screen/OwnEmail.h"

#include "base/Text.h"
#include "request/PersonNames.h"
#include "screen/ReadBack.h"
#include "screen/RecipientVouching.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

using ComposeReader::ComposeArea;
using WebContent = ScreenSession::WebContent;

using Wanted = OwnEmail::Wanted;

// ---- Whose it is

static bool isSame(const QString& one, const QString& other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

// Whether a recipient in an e-mail is one of the letter's readers.
static bool isFor(const Wanted& letter, const QString& recipient, const RequestScope& scope) {
    if (!letter.addresses.empty() && recipient.contains('@'))
        return std::ranges::any_of(letter.addresses, [&](auto& one) { return isSame(one, recipient); });
    // One common word is enough, so a letter to Lan fits a recipient shown as "Lan Phạm".
    auto namesReader = [&](const QString& text) {
        auto words = PersonNames::nameWords(text);
        return std::ranges::any_of(words, [&](auto& word) { return letter.readers.contains(word); });
    };
    // "example" in "lan@example.com" is nobody's name.
    if (namesReader(recipient.section('@', 0, 0))) return true;
    // Where a card or a window shows both, "john@example.com" is Mr Doyle's address.
    return std::ranges::any_of(
        RecipientVouching::shownWith(recipient, scope->context, scope->part<ScreenTask>()), namesReader);
}

// The colon is required: "Re: Offer" and "Re[2]: Offer" go on with a letter, "Regarding the offer"
// does not. The subject is composed first, because "trả lời" may arrive with its accents as
// separate characters.
bool OwnEmail::goesOn(const QString& subject) {
    static const QRegularExpression beginning(
        R"(^\s*(re|aw|sv|fw|fwd|wg|tl|trả lời|chuyển tiếp)\s*(\[\d+\])?\s*:)",
        QRegularExpression::CaseInsensitiveOption);
    return Text::composed(subject).contains(beginning);
}

// Where the letter that is answered begins: "On 12/31/26 10:00, Lan wrote:".
static const QRegularExpression quoted(R"(^(>|-{3,}.*-{3,}$|.*\d.*:$|.*<[^<>]+@[^<>]+>.*:$))");

// The text without what the app added: a signature, and the quoted letter.
static QString ownText(const QString& body, bool isAnswer) {
    // Keeps the lines up to the first one that the app added. Lines that look like the head of a
    // quoted letter count only in an answer, because people write such lines too: "Here are the 3
    // dates:" has a digit and ends in a colon, and in a new e-mail it is the person's own text.
    QStringList own;
    for (const auto& line : body.split('\n')) {
        auto text = line.trimmed();
        bool isSignature = text == "--" || text.startsWith("-- ");
        if (isSignature || (isAnswer && text.contains(quoted))) break;
        own.append(text);
    }
    return own.join('\n').trimmed();
}

// Whether the e-mail holds nothing that the person would lose. Recipients and combo boxes do not
// count here, so callers look at recipients themselves. "Re: Offer" above a quoted letter is
// blank; the subject "Offer" alone is not, unless this request typed it. The area must come from
// this same look, as its fields are indexes into it.
static bool isBlank(const ComposeArea& email, const ScreenSnapshot& look, const ScreenTask& task) {
    auto text = [&](int field) { return look.element(field)->value.value_or("").trimmed(); };
    auto subject = std::ranges::find_if(email.fields, [&](int field) {
        return ComposeReader::subjectWords.isIn(look.element(field)->label());
    });
    bool isAnswer = subject != email.fields.end() && OwnEmail::goesOn(text(*subject));
    return std::ranges::all_of(email.fields, [&](int field) {
        auto label = look.element(field)->label();
        // Looks through all that is inside the field, since the node that was typed into may lie
        // deeper than the field itself.
        bool isTyped = std::ranges::any_of(look.subtree(field),
                                           [&](const auto& one) { return task.typedInto(one.node); });
        bool isOther =
            ComposeReader::recipientWords.isIn(label) || look.element(field)->role == Role::comboBox;
        if (isTyped || isOther || text(field).isEmpty()) return true;
        return ComposeReader::subjectWords.isIn(label) ? isAnswer : ownText(text(field), isAnswer).isEmpty();
    });
}

// Whether this request opened the e-mail, with this recipient and text.
static bool isBegun(const OutboundDraft& draft, const ScreenTask& task) {
    // Needs both a matching recipient and the text. An e-mail begun without text is recognized
    // only while its body is empty apart from a signature, because every body contains the empty
    // string.
    return std::ranges::any_of(task.letter.begun, [&](const Letter::Begun& one) {
        bool isTo = std::ranges::any_of(draft.recipients, [&](auto& to) { return isSame(to, one.to); });
        auto body = ReadBack::normalized(ownText(draft.body, false));
        auto text = ReadBack::normalized(one.text);
        return isTo && (text.isEmpty() ? body.isEmpty() : body.contains(text));
    });
}

// Words with which the person points at an e-mail that is already open. in() then accepts a draft
// that is not blank, which it otherwise leaves alone.
static bool meansOpenOne(const QString& words) {
    static const Phrases phrases{
        "in this email",      "in this mail",        "in this draft",     "in this letter",
        "into this email",    "into this draft",     "to this email",     "to this draft",
        "finish this email",  "finish this letter",  "finish this draft", "the open email",
        "email i have open",  "draft i have open",   "write this email",  "write it here",
        "write here",         "attach it here",      "in here",           "fill in this email",
        "vào email này",      "vào thư này",         "vào mail này",      "vào đây",
        "trong thư này",      "trong email này",     "viết tiếp",         "viết nốt",
        "email đang mở",      "thư đang mở",         "bản nháp đang mở",  "bản nháp này",
        "hoàn thành thư này", "hoàn thành email này"};
    return phrases.isIn(words);
}

// Returns nothing when no e-mail may be used. The order of the steps matters: the first two
// recognize the letter's own e-mail and skip the tests for readers and foreign text, which only
// apply to an e-mail that is newly taken.
std::optional<ComposeArea> OwnEmail::in(const ScreenSnapshot& look, const Wanted& letter,
                                        const RequestScope& scope) {
    const auto& task = scope->part<ScreenTask>();
    auto emails = ComposeReader::areas(look);
    // All that follows dereferences `send` without a test, so this has to come first and isEmail
    // must only admit areas that have a Send button.
    std::erase_if(emails, [&](const ComposeArea& area) { return !ComposeReader::isEmail(area, look); });
    auto written = [&](const ComposeArea& email) {
        // Without this, a letter that has no text yet would be found in every draft.
        if (letter.text.isEmpty()) return false;
        auto draft = ComposeReader::draft(*email.send, look, SendKind::email, task);
        return ReadBack::normalized(draft.body).contains(ReadBack::normalized(letter.text));
    };
    // The bound e-mail wins even if its text or recipients have changed since. If the page has
    // made a new Send button, the search by text below can still find it.
    for (const auto& email : emails) {
        if (task.letter.sendButton && look.element(*email.send)->node == *task.letter.sendButton)
            return email;
    }
    if (auto found = std::ranges::find_if(emails, written); found != emails.end()) return *found;
    // Without known readers no recipient can be called wrong, and that test is left out.
    bool knowsReaders = !letter.readers.empty() || !letter.addresses.empty();
    bool isMeant = letter.isThere || meansOpenOne(scope->context.currentWords());
    std::erase_if(emails, [&](const ComposeArea& email) {
        auto draft = ComposeReader::draft(*email.send, look, SendKind::email, task);
        // An answer may go to everybody, or to a separate address that Lan has for answers.
        bool isAnswer = letter.addresses.empty() && goesOn(draft.subject.value_or(""));
        bool isForOthers = knowsReaders && !isAnswer && std::ranges::any_of(draft.recipients, [&](auto& one) {
                               return !isFor(letter, one, scope);
                           });
        // Free means that the person pointed at it, that it is blank, that this request began it,
        // or that it is a contact form.
        bool isFree = isMeant || isBlank(email, look, task) || isBegun(draft, task)
                      || ComposeReader::isContactForm(*email.send, look);
        return isForOthers || !isFree || task.letter.isOther(draft.body);
    });
    // Of several that are left, the one with the keyboard is taken, else the last.
    auto hasKeyboard = [&](const ComposeArea& area) { return ComposeReader::hasKeyboard(area, look); };
    auto focused = std::ranges::find_if(emails, hasKeyboard);
    if (focused != emails.end()) return *focused;
    return emails.empty() ? std::nullopt : std::optional(emails.back());
}

// Whether any e-mail here is the person's own work. A single field that this request typed into
// makes the e-mail the request's. A new e-mail with only a recipient counts as begun; an answer
// with its recipient and the quoted letter, but no word of its own, does not.
bool OwnEmail::isBegunByPerson(const ScreenSnapshot& look, const RequestScope& scope) {
    const auto& task = scope->part<ScreenTask>();
    return std::ranges::any_of(ComposeReader::areas(look), [&](const ComposeArea& email) {
        if (!ComposeReader::isEmail(email, look)) return false;
        auto draft = ComposeReader::draft(*email.send, look, SendKind::email, task);
        bool isOwn = isBegun(draft, task) || std::ranges::any_of(email.fields, [&](int field) {
                         return std::ranges::any_of(look.subtree(field),
                                                    [&](auto& one) { return task.typedInto(one.node); });
                     });
        // In an answer, the app fills in the recipients.
        bool saysToWhom = !draft.recipients.empty() && !goesOn(draft.subject.value_or(""));
        return !isOwn && (saysToWhom || !isBlank(email, look, task));
    });
}

// ---- A new one

Task<SnapshotPointer> OwnEmail::look(RequestScope scope, WebContent content) {
    // Turns a failed look into a null pointer, which callers must test for. Other exceptions, such
    // as those of a stopped request, pass through.
    try {
        co_return co_await m_screen.look(scope, content);
    } catch (const ScreenFailure&) {
    }
    co_return SnapshotPointer();
}

// If a mail program's window is an e-mail, the compose button is in another window.
Task<std::optional<ScreenSnapshot::Element>>
OwnEmail::composeControl(SnapshotPointer look, std::vector<ElementHandle> windows, RequestScope scope) {
    // Returns a copy, here and below, because the found control lies inside a snapshot that may
    // not outlive this call.
    if (const auto* control = ComposeReader::composeControl(*look)) co_return Element(*control);
    std::vector<SnapshotPointer> others;
    for (size_t i = 0; i < windows.size(); ++i) {
        // This window was searched above.
        if (windows[i] == look->elements.front().node.handle()) continue;
        auto other = co_await m_screen.read(windows[i], scope);
        const auto* control = other ? ComposeReader::composeControl(*other) : nullptr;
        if (control) co_return Element(*control);
        // A window with another letter has no compose button anyway.
        if (other && ComposeReader::areas(*other).empty()) others.push_back(other);
    }
    // Only when no window showed the button where it stands are they read a second time in front.
    for (size_t i = 0; i < others.size(); ++i) {
        auto other = co_await m_screen.readInFront(others[i], scope);
        const auto* control = other ? ComposeReader::composeControl(*other) : nullptr;
        if (control) co_return Element(*control);
    }
    co_return std::nullopt;
}

// Binds the request to this e-mail. The window is taken out of `windows`, so that ownWindow holds
// it once, apart from the others.
void OwnEmail::keepTo(const ScreenSnapshot& look, const ComposeArea& email,
                      std::vector<ElementHandle> windows, const RequestScope& scope) {
    auto& task = scope->part<ScreenTask>();
    auto window = look.elements.front().node.handle();
    std::erase(windows, window);
    task.letter.sendButton = look.element(*email.send)->node;
    task.ownWindow = {window, std::move(windows)};
}

// The Send buttons of a window's e-mails, and the fingerprints of their drafts.
static std::vector<std::pair<UINode, QString>> emailsIn(const ScreenSnapshot& look, const ScreenTask& task) {
    std::vector<std::pair<UINode, QString>> all;
    for (const auto& area : ComposeReader::areas(look)) {
        if (!ComposeReader::isEmail(area, look)) continue;
        auto draft = ComposeReader::draft(*area.send, look, SendKind::email, task);
        all.push_back({look.element(*area.send)->node, draft.fingerprint()});
    }
    return all;
}

// Clicks only if the press fails and the element has a place on the screen. Without a frame, a
// failed press is final.
static Task<bool> pressOrClick(ScreenSnapshot::Element element, ScreenSession& screen, RequestScope scope) {
    bool isPressed = co_await element.node.press(scope.stop);
    if (!isPressed && element.frame) isPressed = screen.pointer.click(element.frame->center(), scope);
    co_return isPressed;
}

// The new window must not get what the person is typing.
Task<bool> OwnEmail::press(Element button, RequestScope scope) {
    // No target app, a focus that cannot be borrowed and a button that does not react all give
    // false, and open() then gives up.
    auto app = m_screen.targetApp(scope);
    if (!app) co_return false;
    std::function<Task<bool>()> work = [=, this] { return pressOrClick(button, m_screen, scope); };
    FocusArbitrator::Borrow borrow{.app = *app, .reason = "open a new email", .staysBehind = true};
    try {
        co_return co_await m_screen.arbitrator.withTemporaryFocus<bool>(borrow, work, scope);
    } catch (const FocusError&) {
        co_return false;
    }
}

// Returns a look at the e-mail to write in. Null means that the program could not be read, has no
// compose button, did not react to the press, or showed no new e-mail in time.
Task<SnapshotPointer> OwnEmail::open(Wanted letter, RequestScope scope) {
    auto& task = scope->part<ScreenTask>();
    auto first = co_await look(scope, WebContent::awaited);
    if (!first) co_return first;
    auto windows = co_await m_screen.windows(scope);
    if (auto email = in(*first, letter, scope)) {
        keepTo(*first, *email, windows, scope);
        co_return first;
    }
    // A program that has just started is still making its window.
    auto isBare = [&] {
        return ComposeReader::areas(*first).empty() && !ComposeReader::composeControl(*first);
    };
    // Waits while there is neither an e-mail nor a compose button, for 20 passes of half a second
    // at most. It gives up sooner once the number of elements has stayed the same three times in a
    // row: with 5 at first and then 40, 40, 40, 40, it ends after the fourth pass.
    for (int pass = 0, same = 0; pass < 20 && same < 3 && isBare(); ++pass) {
        co_await m_clock.sleep(500ms, scope.stop);
        auto now = co_await look(scope);
        if (!now) break;
        same = now->elements.size() == first->elements.size() ? same + 1 : 0;
        first = now;
    }
    auto compose = co_await composeControl(first, windows, scope);
    if (!compose) co_return SnapshotPointer();
    // Must be taken before the press, since it is what a new e-mail is told apart from. It covers
    // only the first window.
    auto before = emailsIn(*first, task);
    co_await m_screen.activateTarget(scope);
    bool isPressed = co_await press(*compose, scope);
    if (!isPressed) co_return SnapshotPointer();
    // A new e-mail may already have a signature. A page may have redrawn the old e-mails.
    auto isNew = [&](const ComposeArea& email, const ScreenSnapshot& now) {
        if (!ComposeReader::isEmail(email, now)) return false;
        auto draft = ComposeReader::draft(*email.send, now, SendKind::email, task);
        // An old e-mail is known by its Send button or, if the page has replaced that, by its
        // unchanged draft. The same button above a blank e-mail may still be new, because a page
        // can clear its form and use it again; it is only known if an equal draft was there
        // before.
        return !task.letter.isOther(draft.body) && std::ranges::none_of(before, [&](const auto& known) {
            bool isSame = known.first == now.element(*email.send)->node && !isBlank(email, now, task);
            return isSame || known.second == draft.fingerprint();
        });
    };
    // Tries 15 times with 400 ms between, so about 6 s and the time for reading.
    for (int i = 0; i < 15; ++i) {
        co_await m_clock.sleep(400ms, scope.stop);
        auto all = co_await m_screen.windows(scope);
        // The first window is the front one, but a new one may have opened behind it.
        for (size_t j = 0; j < all.size(); ++j) {
            bool isKnown = std::ranges::count(windows, all[j]) > 0;
            // Passes over windows that were open before, as their e-mails are not in `before` and
            // would look new. The front window and the one looked at first are read all the same,
            // since a page may open the e-mail inside itself.
            if (isKnown && all[j] != first->elements.front().node.handle() && j > 0) continue;
            auto now = co_await m_screen.read(all[j], scope);
            if (!now) continue;
            auto areas = ComposeReader::areas(*now);
            auto email = std::ranges::find_if(areas, [&](const auto& area) { return isNew(area, *now); });
            if (email == areas.end()) continue;
            // Bound before the last look, so the request keeps this e-mail even if that look fails
            // and null is returned.
            keepTo(*now, *email, all, scope);
            co_return co_await look(scope);
        }
    }
    co_return SnapshotPointer();
}

} // namespace orvane
