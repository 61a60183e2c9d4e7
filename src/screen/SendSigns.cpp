/*
 * Compares a window before and after a press and turns the difference into at most one sign.
 * `read` gathers the labels that are new, then asks one question after another and returns at the
 * first answer: a delay, a report of trouble, a call, a plain "sent", a page that wants more, a
 * form that is gone, a message that has appeared. The order matters, because the later questions
 * rest on weaker signs and could turn a reported failure into a success if they came first.
 * `trouble` has only one window, so it uses the phrase checks alone. An empty result means that no
 * sign was found.
 */
#include "screen/SendSigns.h"

#include "base/Text.h"
#include "screen/Judge.h"
#include "screen/ReadBack.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

using Element = ScreenSnapshot::Element;
using Kind = SendKind;
using SendSigns::Says;
using SendSigns::Sign;

// The label without a tick, a picture or a quotation mark before its first word.
static QString bare(const QString& label) {
    // An emoji is two surrogate halves, neither of them a letter or a number, so it is skipped
    // like a tick. A label without a single letter or number gives an empty text.
    auto text = Text::fold(label);
    auto first = std::ranges::find_if(text, [](QChar one) { return one.isLetterOrNumber(); });
    return text.mid(first - text.begin());
}

static bool beginsWith(const QString& label, const std::vector<QString>& phrases) {
    auto text = bare(label);
    return !Text::isLongerThan(text, 60) && std::ranges::any_of(phrases, [&](const QString& phrase) {
        // The phrase must end where a word ends: "sent" fits "Sent 10:42" but not "Sentence". The
        // index is in range, since the text starts with the phrase and is not equal in length.
        auto wanted = Text::fold(phrase);
        if (!text.startsWith(wanted)) return false;
        return text.size() == wanted.size() || !text[wanted.size()].isLetterOrNumber();
    });
}

// ---- What goes wrong

// Whether one sentence denies the sending: "Sending of the message failed.", "Chưa gửi được".
static bool deniesSending(const QString& text) {
    static const Phrases sending{"send",     "sending", "sent",      "deliver",    "delivered",
                                 "delivery", "submit",  "submitted", "submission", "gửi"};
    static const Phrases no{"not",   "fail",     "failed", "failure",  "error",       "unable",  "cannot",
                            "can't", "wasn't",   "didn't", "couldn't", "isn't",       "lỗi",     "không",
                            "chưa",  "thất bại", "hasn't", "haven't",  "undelivered", "rejected"};
    // Both kinds of word must stand in the same sentence. In "Message sent. Error loading
    // picture." the first sentence has only "sent" and the second only "error", so this denies
    // nothing, and the text is left to the weaker check in `tellsOfTrouble`.
    static const QRegularExpression end(R"([.!?\n]+)");
    auto sentences = text.split(end);
    return std::ranges::any_of(sentences,
                               [&](const QString& one) { return sending.isIn(one) && no.isIn(one); });
}

// "Your message was sent but a copy was not placed in your sent folder": it went, although something else failed.
static bool saysItWent(const QString& text) {
    // The pattern starts at the first letter and can't cross the end of a sentence, so only the
    // first sentence counts. "was not sent" doesn't fit, because the verb must follow directly.
    // The text must be trimmed, or a line break at its start would stop the match.
    static const QRegularExpression went(
        R"(^([^.!?\n]*?)\b(?:(?:was|were|has been|have been) (?:successfully )?(?:sent|delivered)|đã được gửi)\b)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    static const Phrases doubts{"no",     "not",    "nothing", "none", "if", "whether",
                                "cannot", "unable", "không",   "chưa", "nếu"};
    // The words before the verb can undo it: "No message was sent" and "If your message was sent"
    // both fit the pattern, and "no" and "if" rule them out.
    auto found = went.match(text.trimmed());
    return found.hasMatch() && !doubts.isIn(found.captured(1));
}

static bool tellsOfTrouble(const QString& text) {
    static const Phrases phrases{"error",       "failed",         "went wrong",
                                 "try again",   "unable to",      "can't be reached",
                                 "not found",   "can't connect",  "refused to connect",
                                 "unavailable", "forbidden",      "denied",
                                 "timed out",   "took too long",  "problem loading",
                                 "bad request", "bad gateway",    "not valid",
                                 "invalid",     "offline",        "restricted",
                                 "canceled",    "cancelled",      "lỗi",
                                 "thất bại",    "thử lại",        "sự cố",
                                 "không thể",   "không tìm thấy", "không hợp lệ",
                                 "ngoại tuyến"};
    return phrases.isIn(text);
}

// Each check runs over all the texts before the next one starts, so the kind of sign decides and
// not the place of the text. The outbox comes first: "Your message was sent to the outbox" would
// otherwise count as sent. `saysItWent` comes before `deniesSending`, because a text about a
// missing copy satisfies both.
static std::optional<Sign> troubleIn(const std::vector<QString>& texts) {
    static const Phrases outbox{"outbox", "hộp thư đi"};
    auto told = [](const QString& text) { return ScreenSnapshot::clip(text.trimmed(), 300); };
    auto found = std::ranges::find_if(texts, [](const QString& text) { return outbox.isIn(text); });
    if (found != texts.end()) return Sign{Says::waits, told(*found)};
    found = std::ranges::find_if(texts, saysItWent);
    if (found != texts.end()) return Sign{Says::sent, "the app said “" + told(*found) + "”"};
    found = std::ranges::find_if(texts, deniesSending);
    if (found != texts.end()) return Sign{Says::failed, told(*found)};
    found = std::ranges::find_if(texts, tellsOfTrouble);
    return found == texts.end() ? std::nullopt : std::optional(Sign{Says::trouble, told(*found)});
}

// Nothing is compared here, as the whole window is new. The title comes last, so that a text in
// the window is quoted before it when both give the same kind of sign. The result may also be
// `sent` or `waits`.
std::optional<Sign> SendSigns::trouble(const ScreenSnapshot& window) {
    std::vector<QString> texts;
    for (const auto& one : window.elements) {
        if (ElementRoles::text.contains(one.role)) texts.push_back(one.name());
    }
    texts.push_back(window.windowTitle);
    return troubleIn(texts);
}

// ---- What went

// More messages have the text than before, and no field still holds it.
static bool isNewMessage(const QString& body, const ScreenSnapshot& before, const ScreenSnapshot& after) {
    auto wanted = ReadBack::normalized(body);
    auto isField = [](const Element& one) { return ElementRoles::editable.contains(one.role); };
    // Many chats have the sender and the time in the same text: "You, now: I'm on my way". Any text may hold a short word.
    constexpr int fewLetters = 6;
    // A short body such as "ok" must be the whole text, or it would be found inside "booking". A
    // longer one may stand anywhere in the text.
    auto shows = [&](const QString& text) {
        return Text::isLongerThan(wanted, fewLetters) ? text.contains(wanted) : text == wanted;
    };
    // Counts in both windows, since the same words may have been sent earlier: one before and one
    // after proves nothing, one before and two after does. Fields are left out, because the draft
    // itself was typed into one.
    auto timesShown = [&](const ScreenSnapshot& look) {
        return std::ranges::count_if(look.elements, [&](const Element& one) {
            return !isField(one) && shows(ReadBack::normalized(one.label()));
        });
    };
    // A field that still holds the body means that the text was not taken yet, even if the app
    // shows a preview of it elsewhere.
    bool isStillTyped = std::ranges::any_of(after.elements, [&](const Element& one) {
        return isField(one) && ReadBack::normalized(one.value.value_or("")) == wanted;
    });
    return !isStillTyped && timesShown(after) > timesShown(before);
}

// New texts in the window, without the message itself. Controls and lists do not count: a mail program shows the folder
// "Sent", and its list of letters may hold any words.
static std::vector<QString> freshTexts(const OutboundDraft& draft, const ScreenSnapshot& before,
                                       const ScreenSnapshot& after) {
    std::set<QString> known;
    for (const auto& one : before.elements) known.insert(Text::fold(one.label()));
    auto own = ReadBack::normalized(draft.subject.value_or("") + " " + draft.body);
    auto isOwn = [&](const QString& label) {
        return ReadBack::isSame(label, draft.body)
               || (Text::isLongerThan(label, 20) && own.contains(ReadBack::normalized(label)));
    };
    std::vector<QString> fresh;
    for (const auto& one : after.elements) {
        auto label = one.label();
        // Conversations are often lists themselves, so messages and calls keep the texts of list
        // entries. For letters and forms these are dropped.
        bool isListed = draft.kind != Kind::message && draft.kind != Kind::call && after.isListed(one.index);
        if (label.isEmpty() || ElementRoles::actionable.contains(one.role) || isListed
            || known.contains(Text::fold(label)) || isOwn(label))
            continue;
        fresh.push_back(label);
    }
    return fresh;
}

// The page that answers a form has not loaded yet.
static bool isWaitingForPage(const ScreenSnapshot& before, const ScreenSnapshot& after) {
    // Without a page, a browser that had one before is between two pages. A window that doesn't
    // look like a browser isn't waiting for anything.
    auto page = std::ranges::find(after.elements, Role::webArea, &Element::role);
    if (page == after.elements.end()) return before.hasWebContent() && after.looksLikeBrowser();
    // The first element is the page itself. It is skipped, because it may already have a name
    // while nothing in it has loaded.
    return std::ranges::none_of(after.subtree(page->index).subspan(1),
                                [](const Element& one) { return ScreenSnapshot::says(one.name()); });
}

// The app will send the letter later.
static std::optional<Sign> later(const std::vector<QString>& texts) {
    static const Phrases phrases{"send scheduled",    "message scheduled",         "email scheduled",
                                 "scheduled to send", "your message will be sent", "the message will be sent",
                                 "đã lên lịch gửi",   "your email will be sent",   "thư sẽ được gửi"};
    auto found = std::ranges::find_if(texts, [](const QString& text) { return phrases.isIn(text); });
    return found == texts.end()
               ? std::nullopt
               : std::optional(Sign{Says::waits, ScreenSnapshot::clip(found->trimmed(), 300)});
}

// The next page may first want a sign-in, a check of the text or a proof against robots: then nothing has gone yet.
static std::optional<Sign> wantsMore(const OutboundDraft& draft, const std::vector<QString>& fresh,
                                     const ScreenSnapshot& before, const ScreenSnapshot& after) {
    static const Phrases thanks{"thank you",    "thanks", "received", "success",
                                "successfully", "cảm ơn", "đã nhận",  "thành công"};
    std::set<QString> known;
    for (const auto& one : before.elements) known.insert(Text::fold(one.label()));
    // Only a button that wasn't there before, inside the page, can be the next step. Search
    // buttons are left out, since many pages have one that is also the default.
    auto handsIn = [&](const Element& one) {
        bool isButton =
            ElementRoles::actionable.contains(one.role) && !ElementRoles::editable.contains(one.role);
        return isButton && !known.contains(Text::fold(one.label()))
               && after.hasAncestor(one.index, Role::webArea) && !PressWords::search.isIn(one.label())
               && (one.isDefault || judge(one.label(), one.role).sends());
    };
    auto asks = std::ranges::find_if(after.elements, handsIn);
    // A sign-in that was there before the press says nothing about the press.
    bool mustSignIn = after.isLoginWall() && !before.isLoginWall();
    if (asks == after.elements.end() && !mustSignIn) return {};
    // The first paragraph is enough to recognize a preview, which may break up the rest.
    auto text = ReadBack::normalized(draft.body.section("\n\n", 0, 0));
    bool isShownAgain = !text.isEmpty() && std::ranges::any_of(after.elements, [&](const Element& one) {
        return ReadBack::normalized(one.label()).contains(text);
    });
    // Thanks outweigh a new button, which may only offer to write again. They don't when the text
    // is shown once more or a sign-in is wanted. The sign is `trouble` and not `failed`, as a
    // button alone doesn't prove that nothing went.
    bool isThanked = std::ranges::any_of(fresh, [](const QString& label) { return thanks.isIn(label); });
    if (isThanked && !isShownAgain && !mustSignIn) return {};
    return Sign{Says::trouble, ScreenSnapshot::clip(after.windowTitle, 300)};
}

std::optional<Sign> SendSigns::read(const OutboundDraft& draft, bool isGone, const ScreenSnapshot& before,
                                    const ScreenSnapshot& after) {
    static const Phrases callPhrases{"calling",  "ringing",      "call with", "voice call", "video call",
                                     "đang gọi", "cuộc gọi với", "gọi thoại", "gọi video"};
    static const std::vector<QString> sentPhrases{"sent",   "message sent", "email sent",     "delivered",
                                                  "đã gửi", "đã gửi thư",   "đã gửi tin nhắn"};
    auto fresh = freshTexts(draft, before, after);
    bool isSaid = std::ranges::any_of(fresh, [](auto& label) { return beginsWith(label, sentPhrases); });
    // Comes before the check for trouble. "You are offline. Your message will be sent later."
    // holds "offline" and would be reported as trouble, although the app keeps the letter.
    auto postponed = draft.kind == Kind::email ? later(fresh) : std::nullopt;
    if (postponed) return postponed;
    // A denial beside "Message sent" contradicts it, so `failed` is weakened to `trouble`, which
    // leaves open whether it went.
    if (auto trouble = troubleIn(fresh)) {
        // In a chat, other people may write such words.
        if (isSaid || draft.kind == Kind::message) trouble->says = Says::trouble;
        return trouble;
    }
    // A call ends here in either case. A window that closed or a text that appeared is no proof
    // that it rings.
    if (draft.kind == Kind::call) {
        bool calls = std::ranges::any_of(fresh, [](auto& label) { return callPhrases.isIn(label); });
        return calls ? std::optional(Sign{Says::sent, "a call window opened"}) : std::nullopt;
    }
    if (isSaid) return Sign{Says::sent, "the app said it was sent"};
    // A form also disappears while the next page loads. Counting that as sent would miss an error
    // that the page is about to show.
    bool isOver = isGone && !isWaitingForPage(before, after);
    // Asked before the two answers below, which take a form that is gone as proof. A window
    // without web content before the press has no next page to look at.
    if (isOver && before.hasWebContent()) {
        if (auto more = wantsMore(draft, fresh, before, after)) return more;
    }
    if (draft.kind == Kind::post && isOver)
        return Sign{Says::sent, "the form was handed in and the page moved on"};
    if (draft.kind == Kind::email && isOver) return Sign{Says::sent, "the compose window closed"};
    // Letters and posts get here too if their form hasn't gone, for example a comment that now
    // stands under an article. An empty body is kept out, because it would equal the label of each
    // element that has none.
    if (!draft.body.isEmpty() && isNewMessage(draft.body, before, after))
        return Sign{Says::sent, "the message appeared in the conversation"};
    // The form still stands and no check knew the new texts, so they are handed on as they are,
    // without a verdict.
    if (draft.kind == Kind::post && !isGone && !fresh.empty())
        return Sign{Says::answers, ScreenSnapshot::clip(Text::joined(fresh, " · ").simplified(), 300)};
    return {};
}

} // namespace orvane
