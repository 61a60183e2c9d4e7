// "propose_send": the only way anything leaves in the person's name. Reads the draft off the screen, and refuses what the
// person did not ask for. Once they approve, Send is pressed only while the window still shows that draft.

#include "acting/ElementNumber.h"
#include "acting/LookAlikes.h"
#include "acting/PressSend.h"
#include "acting/SendTarget.h"
#include "base/Files.h"
#include "base/Text.h"
#include "letters/LeftOpen.h"
#include "letters/LetterRequest.h"
#include "letters/LetterState.h"
#include "request/Doubts.h"
#include "request/PersonNames.h"
#include "request/RequestWords.h"
#include "safety/PickedNames.h"
#include "screen/ReadBack.h"
#include "screen/RecipientVouching.h"
#include "screen/ScreenChecks.h"
#include "tools/TaskPlan.h"
#include "tools/With.h"

#include <algorithm>

namespace orvane {

using ScreenAgentTools::Services;
using Kind = SendKind;

// Both sides are normalized first. A part that normalizes to nothing is contained in every text,
// so callers sort out empty parts before they rely on the answer.
static bool holds(const QString& text, const QString& part) {
    return ReadBack::normalized(text).contains(ReadBack::normalized(part));
}

namespace {

using Refusal = std::optional<QString>;

// Carries one propose_send call from the model's arguments to those the person is asked to
// approve. The methods share the look, the control's index and the draft, so their order counts:
// findControl sets the first two, unfold may renew them, and the checks from refusalForContent on
// need the draft that prepare reads after that. An empty Refusal means go on; a text goes back to
// the model and ends the proposal.
class Proposal {
public:
    Proposal(Services services, RequestScope scope) : m_services(services), m_scope(std::move(scope)) {}

    // Runs the checks in a fixed order and stops at the first refusal. The prepared letter and the
    // arguments are written only when all of them have passed.
    Task<Tool::Preparation> prepare(JsonObject arguments);

private:
    // Ties the model's number, which belongs to the look it was shown, to the same control in a
    // fresh look. Without a number it tries to infer the control, first from the shown look and
    // then from the fresh one.
    Task<Refusal> findControl(const JsonObject& arguments);
    Task<Refusal> unfold();
    Refusal refusalForControl() const;
    Refusal refusalForContent() const;
    Refusal refusalForFiles() const;
    Refusal refusalForWords() const;
    RequestContext wordsForThis() const;
    Refusal refusalForHidden() const;
    Refusal refusalForStrangers() const;
    Task<Refusal> refusalForLookAlikes();
    Refusal refusalForRepeat() const;
    // True when at least one recipient is missing from the known aliases: with Lan known and Minh
    // not, a message to both counts as a first time. An e-mail does not count.
    bool isFirstTime() const;

    const ScreenTask& task() const { return m_scope->part<ScreenTask>(); }
    const Understanding& understanding() const { return m_scope->part<Understanding>(); }
    const RequestContext& context() const { return m_scope->context; }

    Services m_services;
    RequestScope m_scope;
    SnapshotPointer m_look;
    // The control's number for the model, and its index in this look.
    int m_number = 0;
    // The index is valid for one look only, so findControl and unfold look the control up again
    // after each new look.
    int m_control = 0;
    std::optional<Kind> m_stated;
    // Holds nothing useful until prepare fills it. wordsForThis and the checks after unfold depend
    // on its kind and recipients.
    OutboundDraft m_draft;
};

// ---- The control

Task<Refusal> Proposal::findControl(const JsonObject& arguments) {
    auto& task = m_scope->part<ScreenTask>();
    auto number = elementNumber(arguments);
    auto shown = task.shown;
    if (!number && shown) number = SendTarget::inferred(*shown, m_stated, task);
    const auto* control = number && shown ? shown->element(*number) : nullptr;
    // Also reached when a number is given before any look was shown, as there is nothing it could
    // refer to.
    if (number && !control) co_return noElement(*number);
    try {
        m_look = co_await m_services.screen.look(m_scope);
    } catch (const ScreenFailure& failure) {
        // Without a number the failure is not reported here: m_look stays null, the second guess
        // is skipped, and the model is asked for an element instead.
        if (number) co_return failure.description;
    }
    if (!number && m_look) {
        number = SendTarget::inferred(*m_look, m_stated, task);
        if (number) control = m_look->element(*number);
    }
    if (!number) {
        co_return "element is required when no single open draft can be identified — call look_at_screen and "
                  "pass the send button's number.";
    }
    // Both pointers are set by now: a number without an element, a failed look with a number, and
    // a missing number have all returned above.
    const auto* now = ScreenChecks::redrawn(*control, *m_look);
    if (!now) co_return "That button is no longer in the window. Call look_at_screen again.";
    // The two can differ. If the model's 12 has moved to 14 in the fresh look, m_number stays 12
    // for the texts the model reads, and m_control becomes 14 for every lookup in m_look.
    m_number = *number;
    m_control = now->index;
    co_return std::nullopt;
}

Refusal Proposal::refusalForControl() const {
    const auto* control = m_look->element(m_control);
    auto number = QString::number(m_number);
    // Empty when no letter was written or its button is not in this look; the check for a mix-up
    // is then skipped.
    auto written = task().letter.sendButton ? m_look->index(*task().letter.sendButton) : std::nullopt;
    auto isOtherLetter = [&] {
        return task().letter.isOther(ComposeReader::draft(m_control, *m_look, Kind::email, task()).body);
    };
    // Naming a different Send is fine when the draft beside it is another of the letters.
    // Otherwise the model has picked a button that does not belong to what was written.
    if (written && *written != m_control && !isOtherLetter()) {
        auto other = QString::number(*written);
        return "That Send belongs to another email. The one written for the person is sent with [" + other
               + "]: propose_send(element: " + other + ").";
    }
    // An unnamed icon beside a message may be its Send button.
    auto verdict = judge(*control, *m_look);
    // Judges the label and role alone as well, because the verdict above also weighs the
    // surroundings. Either of them, or handsIn, is enough to count as sending.
    bool handsIn =
        judge(control->label(), control->role).sends() || ComposeReader::handsIn(*control, *m_look);
    if (!verdict.sends() && !handsIn && !ComposeReader::isUnnamedBesideWriting(m_control, *m_look)) {
        bool isOther = verdict.isFinal();
        return "Not shown to the person: [" + number + "] " + ScreenSnapshot::quoted(control->label(), 60)
               + " does not send. "
               + (isOther ? "Use confirm_click(element: " + number + ") for it, or the" : "Use the")
               + " send button's own number here.";
    }
    return {};
}

// Opens folded lists of files and folded parts of a form, which would go along unseen.
Task<Refusal> Proposal::unfold() {
    auto kind = SendTarget::kindOf(m_control, *m_look, task());
    // An opened part can hold further folded ones, hence several passes. Three passes of at most
    // eight presses keep this to 24 presses, whatever the window does.
    for (int pass = 0; pass < 3; ++pass) {
        auto folded = ComposeReader::folded(m_control, *m_look, kind, task());
        if (folded.empty()) co_return std::nullopt;
        for (size_t i = 0; i < folded.size() && i < 8; ++i) co_await folded[i].node.press(m_scope.stop);
        // Gives the window time to draw what was opened; a look taken at once could still show the
        // old state.
        co_await m_services.clock.sleep(400ms, m_scope.stop);
        // A copy, not a pointer: the next line replaces m_look, and an element of the old look may
        // go away with it.
        auto control = *m_look->element(m_control);
        try {
            m_look = co_await m_services.screen.look(m_scope);
        } catch (const ScreenFailure& failure) {
            co_return failure.description;
        }
        const auto* now = ScreenChecks::redrawn(control, *m_look);
        if (!now) co_return "That button is no longer in the window. Call look_at_screen again.";
        m_control = now->index;
    }
    co_return std::nullopt;
}

// ---- The draft

Refusal Proposal::refusalForContent() const {
    bool isCall = m_draft.kind == Kind::call;
    // Comes first and holds for calls too, since no later check can judge content that could not
    // be read.
    if (!m_draft.unread.empty()) {
        return "Not shown to the person: this would go out with " + Text::joined(m_draft.unread, ", ")
               + ", which Orvane cannot read. Open or remove it if the window lets you, look again, then "
                 "propose_send; else tell the person to send this themselves.";
    }
    // A file alone is enough to send: an empty body passes if a file was attached for this letter
    // or the draft already shows one. A call needs neither.
    if (!isCall && m_draft.body.isEmpty() && task().letter.attached.empty() && m_draft.attachments.empty()) {
        return "Nothing is written next to that button. Fill in the message first — the person's own words, "
               "or write_email for a letter they asked you to write — then propose_send again.";
    }
    // Stands before the general check for recipients below, so that an e-mail gets advice about
    // its address fields and not about opening a conversation.
    if (m_draft.recipients.empty() && m_draft.kind == Kind::email) {
        return "No recipient address can be read on this email. If the line under its title shows only a "
               "name, that line is folded: click it to open the recipients field, then look again. If there "
               "is no one, fill the recipients field (To / Đến / Tới) — never the subject — with the "
               "address, then propose_send.";
    }
    // A mail program knows names of its own, such as those of groups, but mostly it gets stuck with this.
    for (const auto& typed : m_draft.kind == Kind::email ? task().typed : std::vector<ScreenTask::Typed>()) {
        // Three things must hold: the field still contains exactly what was typed, the text has no
        // @, and the draft lists it as a recipient. For example, "Sales team" left as plain text
        // in the recipients field is questioned, but not once the program has turned it into
        // something else.
        auto field = m_look->index(typed.field);
        bool isThere = field && m_look->element(*field)->value == typed.text;
        bool isName = !typed.text.contains('@') && std::ranges::count(m_draft.recipients, typed.text);
        // isNew stands last so that the doubt is raised only when the rest holds. The advice to
        // propose again relies on it answering true just once for the same text.
        if (!isThere || !isName || !m_scope->part<Doubts>().isNew("no address: " + typed.text)) continue;
        return "Not shown to the person: " + ScreenSnapshot::quoted(typed.text, 60)
               + " is a name and no address. Fill the recipients field with the address, which an earlier "
                 "letter or their contacts may show; if the mail program knows this name, propose_send "
                 "again.";
    }
    if (m_draft.recipients.empty()) {
        return "No recipient can be seen next to that button. Open the conversation with the person first, "
               "then propose_send.";
    }
    return {};
}

Refusal Proposal::refusalForFiles() const {
    // Checked before anything else about files: a cancelled file stops the sending even if the
    // draft carries another one, and proposing again does not help.
    if (task().letter.refusedToAttach) {
        return "Not shown to the person: they cancelled attaching the file, so this is not sent. Tell them "
               "nothing was sent.";
    }
    if (!m_draft.attachments.empty()) return {};
    const auto& letter = m_scope->part<LetterState>();
    bool otherHasFile = letter.otherHasFile;
    const QString how =
        " Call attach_file with the file's name as they said it, then propose_send. If none is "
        "to go with it, propose_send again.";
    // The message and e-mail branches share the key "no file", so a doubt raised in one also
    // counts as raised in the other.
    auto& doubts = m_scope->part<Doubts>();
    bool wantsFile = understanding().wasRead && !understanding().attach().empty();
    if (m_draft.kind == Kind::message && wantsFile && task().letter.attached.empty() && !otherHasFile
        && doubts.isNew("no file")) {
        return "Not shown to the person: they asked for a file to go with the message and none was attached."
               + how;
    }
    auto words = context().currentWords();
    // A copy, because the loop walks the draft's own list while this one grows. What was shown
    // with a recipient is added so that the request's words can match either form.
    auto recipients = m_draft.recipients;
    for (const auto& recipient : m_draft.recipients) {
        auto shown = RecipientVouching::shownWith(recipient, context(), task());
        recipients.insert(recipients.end(), shown.begin(), shown.end());
    }
    auto readers = LetterRequest::readers(Text::joined(recipients, " "), words);
    if (m_draft.kind == Kind::email && LetterRequest::fileFor(readers, words, understanding(), otherHasFile)
        && doubts.isNew("no file")) {
        return "Not shown to the person: they asked for a file to be attached and none is on the email."
               + how;
    }
    return {};
}

// Checks the texts that the person gave word for word, and whether this is the message they meant.
Refusal Proposal::refusalForWords() const {
    auto subject = m_draft.subject.value_or("");
    // Subject and body are searched together and for every kind, so a gap left in either one stops
    // the proposal.
    auto gaps = LetterRequest::placeholders(subject + "\n" + m_draft.body);
    if (!gaps.empty()) {
        return "Not shown to the person: the message still has "
               + ScreenSnapshot::clip(Text::joined(gaps, ", "), 300)
               + " to fill in. Write it again with write_email, or fill the message without them, then "
                 "propose_send.";
    }
    bool isEmail = m_draft.kind == Kind::email, isMessage = m_draft.kind == Kind::message;
    const auto& given = understanding();
    // The subject needs to contain the given one, not equal it: "Re: Budget" is fine for "Budget".
    if (given.wasRead && isEmail && !given.exactSubject.isEmpty() && !holds(subject, given.exactSubject)) {
        return "Not shown to the person: the subject should be \"" + given.exactSubject
               + "\" as they gave it, but it reads " + ScreenSnapshot::quoted(subject)
               + ". Fill the subject field with it, look again, then propose_send.";
    }
    if (given.wasRead && (isEmail || isMessage) && !ReadBack::normalized(given.exactText).isEmpty()) {
        bool isGiven =
            isEmail ? holds(m_draft.body, given.exactText) : ReadBack::isSame(m_draft.body, given.exactText);
        if (!isGiven) {
            return "Not shown to the person: the message they gave — "
                   + ScreenSnapshot::quoted(given.exactText, 120)
                   + " — is not what the message body holds, which reads "
                   + ScreenSnapshot::quoted(m_draft.body)
                   + ". Fill the body field (not the subject) with it, look again, then propose_send.";
        }
    }

    static const Phrases forwardWords{"chuyển tiếp", "forward"};
    auto own = wordsForThis();
    if (isEmail && !subject.isEmpty() && forwardWords.isIn(Text::joined(own.said(), "\n"))) {
        std::vector<QString> subjects;
        for (const auto& said : own.said()) {
            for (const auto& phrase : RequestWords::quotedPhrases(said)) subjects.push_back(phrase);
        }
        // Phrases of one or two characters prove nothing: "ok" would be found in "book" and hide a
        // wrong draft.
        std::erase_if(subjects, [](auto& one) { return !Text::isLongerThan(ReadBack::normalized(one), 2); });
        // One matching phrase is enough, and without quoted phrases there is nothing to compare.
        // If the person said to forward "Invoice May", the subject "Fwd: Invoice May" passes and
        // "Lunch" is refused.
        bool isOther = !subjects.empty()
                       && std::ranges::none_of(subjects, [&](auto& one) { return holds(subject, one); });
        if (isOther) {
            return "Not shown to the person: this draft's subject (" + ScreenSnapshot::quoted(subject)
                   + ") does not match the email asked to forward. Discard or close this draft and click "
                     "Forward on the right email.";
        }
    }

    static const Phrases bot{"bot"};
    // Looks through everything the person said, not just the words for this letter: a single
    // mention of a bot lifts the check.
    if (isMessage && ComposeReader::looksLikeBotConversation(m_control, *m_look)
        && std::ranges::none_of(context().said(), [](auto& said) { return bot.isIn(said); })) {
        return "Not shown to the person: the open conversation appears to be a bot account rather than the "
               "person or your own saved messages. Open the right conversation first, then propose_send.";
    }
    return {};
}

// ---- The recipients

// The person's words that vouch for this letter's recipients. Words about another letter of this request do not count, nor
// do earlier requests, unless this one names nobody.
RequestContext Proposal::wordsForThis() const {
    const auto& letter = m_scope->part<LetterState>();
    auto written = task().letter.sendButton ? m_look->index(*task().letter.sendButton) : std::nullopt;
    // True only when this is the Send of the written letter, other letters exist and its readers
    // are known. Those readers then replace the words of the request, so that a name meant for
    // another letter cannot vouch here.
    bool isOneOfSeveral = m_draft.kind == Kind::email && written == m_control && task().letter.isWritten
                          && !task().letter.others.empty() && !letter.readers.empty();
    RequestContext own;
    if (isOneOfSeveral) {
        std::vector<QString> readers(letter.readers.begin(), letter.readers.end());
        own.begin(Text::joined(readers, " "), letter.addresses);
        // "Lan and Minh" are two names.
        std::ranges::copy_if(context().named, std::back_inserter(own.named), [&](const QString& name) {
            auto words = PersonNames::personWords(name);
            return !words.empty()
                   && std::ranges::all_of(words, [&](auto& word) { return letter.readers.contains(word); });
        });
        // If no name consists of readers alone, the readers themselves stand in, so the list of
        // names does not end up empty.
        if (own.named.empty()) own.named = {Text::joined(readers, " ")};
        return own;
    }
    bool namesSomebody = RecipientVouching::namesSomebody(context());
    own.begin(context().currentWords(),
              namesSomebody ? std::vector<QString>{context().asked} : context().said());
    own.named = context().named;
    own.aliases = context().aliases;
    // "Ok, send it" and "add Minh and send it" mean the letter that was left open.
    const auto& open = m_scope->part<LeftOpen>();
    // Either sign will do: the button is still the same control, or the body holds the letter's
    // text although the window was drawn anew.
    bool isLeftOpen = (open.email && m_look->index(*open.email) == m_control)
                      || (!open.letter.isEmpty() && holds(m_draft.body, open.letter));
    // A request that names somebody stands on its own unless it continues the open letter. With
    // Lan's letter left open and a request that names Minh, a new letter gets Minh alone, while
    // the open one gets both.
    if (namesSomebody && !isLeftOpen) return own;
    own.named.insert(own.named.end(), open.named.begin(), open.named.end());
    own.aliases.insert(own.aliases.end(), open.aliases.begin(), open.aliases.end());
    for (const auto& text : open.shownWithAddress) own.noteOwnData(text);
    for (const auto& address : open.answered) own.noteOwnData(address);
    return own;
}

// A hidden "Reply-To" would get the answer.
Refusal Proposal::refusalForHidden() const {
    // An address counts as shown if it appears, in any letter case, among the recipients, in the
    // name or value of any element, or in the letter's chips. This lets through a recipients field
    // that has folded away but still shows its addresses elsewhere.
    auto isShown = [&](const QString& address) {
        auto shows = [&](const QString& text) { return text.contains(address, Qt::CaseInsensitive); };
        return std::ranges::any_of(m_draft.recipients, shows)
               || std::ranges::any_of(
                   m_look->elements,
                   [&](const auto& one) { return shows(one.name()) || shows(one.value.value_or("")); })
               || std::ranges::any_of(task().letter.chips,
                                      [&](const auto& one) { return shows(one.second); });
    };
    // "eve@evil.test", "Eve <eve@evil.test>, dan@evil.test"
    static const QRegularExpression receivers(R"(^\s*((\S+@[^\s,;]+|[^<,;]*<\S+@\S+>)\s*([,;]\s*|$))+$)");
    // The whole typed text must be a list of addresses, so a sentence that mentions one is left
    // alone. With two addresses typed into a vanished field, both must be shown: if only one is,
    // the field counts as hidden.
    auto isHidden = [&](const ScreenTask::Typed& typed) {
        return typed.text.contains(receivers) && !m_look->index(typed.field)
               && !std::ranges::all_of(RequestWords::emails(typed.text), isShown);
    };
    if (m_draft.kind != Kind::email || std::ranges::none_of(task().typed, isHidden)) return {};
    return "Not shown to the person: an address was written into a field that the window no longer "
           "shows. Show that field again, or close this draft and begin anew.";
}

Refusal Proposal::refusalForStrangers() const {
    // With no words from the person there is nobody to compare with, and a post is not checked
    // against names.
    if (m_draft.kind == Kind::post || context().said().empty()) return {};
    // "Tell them I'm coming", in the chat that they had open.
    if (m_draft.kind == Kind::message && !task().press && !RecipientVouching::namesSomebody(context()))
        return {};
    auto own = wordsForThis();
    // Collects the texts that may link a name to an address. Each source below adds to it, and
    // unnamedRecipients then judges the draft by the names and this list together.
    auto seen = RecipientVouching::shownWithAddress(own.named, *m_look, &task());
    // Addresses that were shown for other people do not count.
    auto isMeant = [&](const QString& text) {
        auto words = PersonNames::nameWords(text);
        // One common word is enough: for the name "Lan", a text naming "Lan Tran" counts and one
        // naming "Minh Le" does not.
        return std::ranges::any_of(own.named, [&](const QString& name) {
            auto wanted = PersonNames::personWords(name);
            return std::ranges::any_of(wanted, [&](auto& one) { return std::ranges::count(words, one); });
        });
    };
    std::ranges::copy_if(task().shownWithAddress, std::back_inserter(seen), isMeant);
    seen.insert(seen.end(), context().read().begin(), context().read().end());
    if (m_draft.kind == Kind::email) {
        // A reply goes to people whom the request may not name, so the senders of the open thread
        // are added for an e-mail.
        auto senders = RecipientVouching::openThreadSenders(context().said(), m_control, *m_look);
        seen.insert(seen.end(), senders.begin(), senders.end());
        if (task().letter.others.empty()) {
            auto answered = RecipientVouching::answeredByApp(m_draft, *m_look, m_scope);
            seen.insert(seen.end(), answered.begin(), answered.end());
        }
    }
    auto strangers = RecipientVouching(own, seen).unnamedRecipients(m_draft);
    if (strangers.empty()) return {};
    for (auto& name : strangers) name = ScreenSnapshot::quoted(name, 200);
    return "Not shown to the person: this would go to " + Text::joined(strangers, ", ")
           + ", which is not someone they named. Open the conversation with the person they asked for (or "
             "fill in the address they gave), look again, then propose_send.";
}

Task<Refusal> Proposal::refusalForLookAlikes() {
    bool isConversation = m_draft.kind == Kind::message || m_draft.kind == Kind::call;
    // A choice the person has already made is not questioned again when the model proposes the
    // same recipients once more.
    bool isPicked = m_scope->part<PickedNames>().have(m_draft.recipients);
    if (!isConversation || context().said().empty() || isPicked) co_return std::nullopt;
    RecipientVouching vouching(context());
    for (size_t i = 0; i < m_draft.recipients.size(); ++i) {
        auto name = m_draft.recipients[i];
        // An address points to one recipient, whereas a display name can belong to several
        // conversations.
        if (name.contains('@')) continue;
        auto others = vouching.otherMatches(name, *m_look);
        if (others.empty()) continue;
        // An empty result means that this name is settled, and the loop goes on to the next
        // recipient; a refusal ends the proposal at once.
        auto refusal = co_await LookAlikes::openConversation(name, others, m_look, m_services, m_scope);
        if (refusal) co_return refusal;
    }
    co_return std::nullopt;
}

Refusal Proposal::refusalForRepeat() const {
    auto sent = m_services.sends.sent(m_draft);
    // Stops a repeat within the same request only. The same draft from another request goes on,
    // and prepare notes the earlier sending for the person.
    if (!sent || sent->request != m_scope->traceId) return {};
    // Indexed by the number of the outcome, so the texts must stay in the order of
    // SendBook::Outcome, with one for each value.
    static constexpr const char* outcomes[] = {"verified", "pressed, not confirmed", "waits in the Outbox"};
    return QString("Not shown to the person: this exact ") + (m_draft.kind == Kind::call ? "call" : "message")
           + " already went in this request (" + outcomes[int(sent->outcome)]
           + "). Do not send it again; tell the person what happened.";
}

bool Proposal::isFirstTime() const {
    const auto& known = m_services.people.aliases().get();
    return m_draft.kind != Kind::email
           && std::ranges::any_of(m_draft.recipients, [&](const QString& recipient) {
                  return std::ranges::none_of(known, [&](const PeopleBook::Alias& alias) {
                      return Text::fold(alias.name) == Text::fold(recipient);
                  });
              });
}

// ---- All of it

Task<Tool::Preparation> Proposal::prepare(JsonObject arguments) {
    // Must come before findControl, which uses the stated kind to look for a Call or a Send
    // control.
    m_stated = sendKind(arguments.text("kind"));
    auto refusal = co_await findControl(arguments);
    // Stands before unfold, so that nothing in the window is pressed for a control that does not
    // send.
    if (!refusal) refusal = refusalForControl();
    if (!refusal) refusal = co_await unfold();
    if (refusal) co_return Tool::Preparation::refused(*refusal);

    // Judged anew after unfolding, as opened parts may have brought a subject or recipients into
    // view.
    auto does = SendTarget::kindOf(m_control, *m_look, task());
    auto kind = SendTarget::agreed(m_stated, does);
    if (!kind) {
        auto number = QString::number(m_number);
        co_return Tool::Preparation::refused(
            "Not shown to the person: [" + number + "] "
            + (does == Kind::call ? "starts a call" : "sends a message — it does not start a call")
            + ". Call propose_send(element: " + number + ") without kind, or use the "
            + (m_stated == Kind::call ? "call" : "send") + " button's own number.");
    }
    // Read once, when nothing is left to unfold. All checks below and the approval itself work on
    // this one draft.
    m_draft = ComposeReader::draft(m_control, *m_look, *kind, task());

    refusal = refusalForContent();
    if (!refusal) refusal = refusalForFiles();
    if (!refusal) refusal = refusalForWords();
    if (!refusal) refusal = refusalForHidden();
    if (!refusal) refusal = refusalForStrangers();
    // Comes after the checks that only read, because it can wait and work with the window.
    if (!refusal) refusal = co_await refusalForLookAlikes();
    if (!refusal) refusal = refusalForRepeat();
    if (refusal) co_return Tool::Preparation::refused(*refusal);

    // Records what the approval stands for: the draft's fingerprint, a copy of the control, the
    // site and a stamp of each file, so that a later change can be noticed.
    Letter::Prepared prepared{m_draft.fingerprint(), *m_look->element(m_control), m_draft.site, {}};
    for (const auto& [name, path] : task().letter.attached) prepared.files[path] = Files::stamp(path);
    // A file in both lists ends up as one entry, since the path is the key.
    for (const auto& path : m_draft.paths) prepared.files[path] = Files::stamp(path);
    m_scope->part<ScreenTask>().letter.prepared = std::move(prepared);
    // Clears the model's own values first. A key that the preparation leaves unset would otherwise
    // reach the person with whatever the model had put there.
    for (const auto& key : OutboundDraft::preparedKeys()) arguments.remove(key);
    for (const auto& [key, value] : m_draft.arguments()) arguments.set(key, value);
    // A hit here comes from another request, as one from this request was refused above. The key
    // tells a verified sending from one that was merely pressed, and the time is local: 07:05 UTC
    // reads "14:05" in a zone seven hours ahead.
    if (auto sent = m_services.sends.sent(m_draft)) {
        auto zone = m_services.clock.localNow().timeZone();
        bool isCertain = sent->outcome == SendBook::Outcome::verified;
        arguments.set(isCertain ? "already_sent" : "pressed_before",
                      sent->at.toTimeZone(zone).toString("HH:mm"));
    }
    arguments.set("summary", m_draft.summary(m_scope->part<TaskPlan>().language));
    // Set only when true; a missing key means no.
    if (isFirstTime()) arguments.set("first_time", "1");
    if (m_services.airGap.isSealed()) arguments.set("airgap_sealed", "1");
    co_return Tool::Preparation::ready(arguments);
}

// Takes its parameters by value because a coroutine keeps such copies while it waits, whereas a
// reference could outlive its object. The proposal lives in the same frame until prepare is done.
Task<Tool::Preparation> prepareSend(Services services, JsonObject arguments, RequestScope scope) {
    Proposal proposal(services, scope);
    co_return co_await proposal.prepare(arguments);
}

} // namespace

// Ties the two halves together: prepareSend runs before the person is asked and builds the
// arguments they approve, and pressSend gets those arguments afterwards.
Tool ScreenAgentTools::proposeSend(Services services) {
    auto prepared = OutboundDraft::preparedKeys();
    // The preparation also sets the kind, which has one more value than the model may give.
    prepared.insert("kind");
    return {
        .name = "propose_send",
        .description = "The only way to send an email or message, post, or start a call: give the number of "
                       "the Send (or Call) button. Orvane reads the draft from the screen, shows it to the "
                       "person, and sends only after their thumbs-up.",
        .parameters = {{"element",
                        JsonSchema::integer("Number of the send or call button from look_at_screen; optional "
                                            "when only one compose area is open"),
                        false},
                       {"kind",
                        JsonSchema::choice(
                            {"email", "message", "call"},
                            "email, message or call; worked out from the button when left out"),
                        false}},
        .tier = SecurityTier::dangerous,
        .timeout = 90s,
        .prepare = with(services, prepareSend),
        .preparedKeys = prepared,
        .approvalChannels = previewChannels(),
        .run = with(services, pressSend),
        .nature = {.alwaysShown = true, .sends = true, .title = L10n::Key::stepSend, .hasPreview = true}};
}

} // namespace orvane
