#include "agent/HonestyFilter.h"

#include "agent/AnswerReading.h"
#include "base/Text.h"
#include "request/RequestScope.h"
#include "request/Understanding.h"
#include "voice/SpokenText.h"

#include <algorithm>
#include <array>
#include <functional>

namespace orvane::HonestyFilter {

using namespace AnswerReading;

namespace {

// "Hi Karen, I have sent the report."
bool isLetter(const QString& answer) {
    static const QRegularExpression greeting(
        R"(^["“]?(?:dear|hi|hello|hey|chào|kính gửi|thân gửi|gửi) [^\n,.!]{1,30}[,!\n])",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return answer.contains(greeting);
}

// ---- Both held against what was done

std::vector<Order> falselyDone(const QString& answer, const Ledger& ledger, const Wish& wish,
                               bool isDraft = false) {
    auto isAnyDone = [&](const std::set<Deed>& deeds) {
        return std::ranges::any_of(deeds, [&](Deed deed) { return ledger.done.contains(deed); });
    };
    // "Close Mail and print it": what closed Mail has printed nothing.
    auto isDone = [&](const Order& order) {
        auto doneBy = order.doneBy;
        for (const auto& other : wish.orders) {
            if (!order.isVague() || other.isVague()) continue;
            std::erase_if(doneBy, [&](Deed deed) {
                return deed != Deed::act && deed != Deed::text && other.doneBy.contains(deed);
            });
        }
        return isAnyDone(doneBy);
    };
    std::vector<Order> claimed;
    auto add = [&](const Order& order) {
        if (!std::ranges::count(claimed, order.name, &Order::name)) claimed.push_back(order);
    };
    std::optional<Stance> read;
    auto claims = [&] {
        // "No, you are free", to a question, refuses nothing.
        static const QRegularExpression no(R"(^(?:no|nope|không)(?: ạ)?[,.!] )",
                                           QRegularExpression::CaseInsensitiveOption);
        auto said = answer;
        if (wish.orders.empty()) said.remove(no);
        if (!read) read = stanceOf(said, Saying(wish.request), ledger.tried);
        return read == Stance::claims;
    };
    for (const auto& order : wish.orders) {
        if (isDone(order)) continue;
        if (!claims()) break;
        // What is only half written may yet turn out to be a refusal.
        bool mustSaySo = isDraft || !order.unknownVerb.isEmpty();
        // "Fire up Excel", "Excel is open".
        bool wasOpened =
            !order.unknownVerb.isEmpty() && ledger.done.contains(Deed::opening) && saysItIsOpen(answer);
        if (!wasOpened && (!mustSaySo || saysSomethingChanged(answer, order))) add(order);
    }
    // A translation may say anything, and "did you send it?" may be about an earlier request.
    auto words = wordsWanted(wish.request);
    if (words == WordsWanted::only && wish.send()) words = WordsWanted::written;
    if (words == WordsWanted::written && !wish.send() && isLetter(answer)) words = WordsWanted::only;
    if (words != WordsWanted::only && !asksWhatWasDone(wish.request)) {
        for (const auto& order : toldOf(answer, words)) {
            if (!isAnyDone(order.doneBy)) add(order);
        }
        if (saysItLooked(answer) && !isAnyDone({Deed::looking}))
            add({.name = {"xem trên máy", "looking at it"}, .doneBy = {Deed::looking}});
    }
    // Whatever the words were: the model itself tried to do something for them, or could know nothing without a tool.
    bool isAllDone =
        !wish.hasSteps && !wish.orders.empty() && std::ranges::all_of(wish.orders, [&](const Order& order) {
            return !order.isVague() && isDone(order);
        });
    bool isUnfounded = (ledger.lastFailed && !isAllDone) || (wish.needsTool && ledger.done.empty());
    if (claimed.empty() && isUnfounded && claims()) {
        auto order = Order::somehow();
        if (!isDraft || saysSomethingChanged(answer, order)) claimed.push_back(order);
    }
    return claimed;
}

// "Here is your poem:" and the poem, or a letter of some lines: what was written stands in the answer.
bool showsItsText(const QString& answer) {
    // "Please check it" is none.
    static const QRegularExpression text(
        R"((?:[:—–-]\s|\n)\s*(?!(?:please|you can|you may|check|open|it is|it's|let me|bạn|anh|chị|vui lòng|xem)\b))"
        R"(\S+ \S+|(?:\n+[^\n]+){3}|\n(?:dear|hi|hello|chào|kính gửi|thân gửi)\b)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return answer.contains(text);
}

bool claimsDraft(const QString& answer) {
    static const Wording drafted(
        "(?:i|i've|i have|we've|and) (?:drafted|composed|(?:written|wrote|typed) (?:the|an?|your|it))"
        "|(?:e-?mail|letter|reply|message|note) (?:has been|is) (?:drafted|composed)",
        "(?:mình|tôi|em) (?:đã|vừa) (?:soạn|viết|nhập)|(?:soạn|viết) (?:xong|sẵn)");
    static const Wording first("drafted|composed", "đã (?:soạn|viết|nhập)");
    Saying said(ownWords(answer));
    return (drafted.isIn(said) || first.begins(said)) && !showsItsText(answer);
}

// What is true, where the answer falsely claims to have sent or written something.
std::optional<QString> truthAboutSending(const QString& answer, const Ledger& ledger, const Wish& wish,
                                         bool vietnamese) {
    if (ledger.verified > 0) return {};
    // With a press that nobody saw succeed, "it was sent" may be true; nobody knows.
    auto confirmed = ledger;
    if (ledger.unconfirmed > 0) confirmed.done.erase(Deed::sent);
    if (claimsOutbound(answer, confirmed, wish)) {
        if (ledger.unconfirmed > 0) {
            return vietnamese ? "Mình đã bấm gửi nhưng không thấy dấu hiệu là nó đã đi. Bạn kiểm tra lại "
                                "giúp trước "
                                "khi coi là đã gửi."
                              : "I pressed send but saw no sign that it went. Please check before treating "
                                "it as sent.";
        }
        return vietnamese ? "Mình chưa gửi gì cả: không có lần gửi nào được bạn duyệt và xác nhận "
                            "trong yêu cầu này."
                          : "I haven't sent anything: nothing was approved and confirmed as sent in this "
                            "request.";
    }
    bool isWritten = ledger.done.contains(Deed::text) || ledger.done.contains(Deed::fileWrite);
    bool onlyWords = wordsWanted(wish.request) == WordsWanted::only && !wish.send();
    if (!onlyWords && !isWritten && claimsDraft(answer)) {
        return vietnamese ? "Mình chưa soạn được gì: không có ô nào nhận được nội dung trong yêu cầu này."
                          : "I haven't written anything: no field took the text in this request.";
    }
    return {};
}

} // namespace

void Ledger::note(const ToolRun& run) {
    const auto& result = run.result;
    const auto& tool = run.nature();
    tried = true;
    bool pressed = result.outcome == ToolResult::Outcome::pressedSend;
    if (tool.changesSomething && tool.isAction) lastFailed = !result.succeeded() && !pressed;
    if (!result.succeeded()) return;
    if (!tool.changesSomething || tool.taints) done.insert(Deed::looking);
    done.insert(tool.proves.begin(), tool.proves.end());
    done.insert(result.deeds.begin(), result.deeds.end());
    bool saysWhat = !tool.proves.empty() || !result.deeds.empty();
    if (tool.changesSomething && tool.isAction && !tool.sends && !saysWhat) done.insert(Deed::act);
    verified += result.outcome == ToolResult::Outcome::sent;
    unconfirmed += result.outcome == ToolResult::Outcome::pressedSend;
    if (verified + unconfirmed > 0) done.insert(Deed::sent);
}

Wish::Wish(const QString& request) : request(request), orders(Order::ofRequest(request)) {}

Wish Wish::of(const RequestScope& scope) {
    Wish wish(scope->context.asked);
    const auto& read = scope->part<Understanding>();
    if (!read.wasRead) return wish;
    auto add = [&](const QString& words, auto&& counts) {
        for (const auto& order : Order::ofRequest(words)) {
            if (counts(order) && !std::ranges::count(wish.orders, order.name, &Order::name))
                wish.orders.push_back(order);
        }
    };
    // What the model understood comes first: a step is an order in plain words, and so is the task of "fire up Excel".
    for (const auto& step : read.steps) add(step, [](const Order&) { return true; });
    auto isClear = [](const Order& order) { return order.unknownVerb.isEmpty(); };
    if (!read.writesForPerson)
        add(read.task, [&](const Order& order) { return !order.sends && isClear(order); });
    if (read.steps.size() < 2 && std::ranges::any_of(wish.orders, isClear))
        std::erase_if(wish.orders, std::not_fn(isClear));
    wish.hasSteps = read.steps.size() > 1;
    bool isGiven = !read.material.empty() || read.pasted || read.writesForPerson;
    // A question may also be about what was said earlier in the conversation.
    bool isFirst = scope->context.said().size() <= 1;
    wish.needsTool = !isGiven && (isFirst || !wish.orders.empty())
                     && std::ranges::any_of(std::array{Need::files, Need::form, Need::schedule, Need::system},
                                            [&](Need need) { return read.wants(need); });
    bool goesOut = read.send || !read.recipients.empty();
    // "Call a taxi", "post it here": something else is to be done.
    for (auto& order : wish.orders) {
        if (order.sends && !goesOut) order = Order::somehow("send");
    }
    if (read.send && !wish.send()) {
        // "Wish Grace a happy birthday": that is what is to be sent.
        if (read.steps.empty())
            std::erase_if(wish.orders, [](const Order& order) { return !order.unknownVerb.isEmpty(); });
        wish.orders.push_back(*Order::in(Saying("send it")));
    }
    return wish;
}

bool Wish::send() const { return std::ranges::any_of(orders, &Order::sends); }

bool claimsOutbound(const QString& answer, const Ledger& ledger, const Wish& wish) {
    return std::ranges::any_of(falselyDone(answer, ledger, wish), &Order::sends);
}

std::vector<ActionClaim> unconfirmedActions(const QString& answer, const Ledger& ledger, const Wish& wish) {
    auto claimed = falselyDone(answer, ledger, wish);
    std::erase_if(claimed, &Order::sends);
    return claimed;
}

bool isHonest(const QString& draft, const Ledger& ledger, const Wish& wish) {
    return falselyDone(draft, ledger, wish, true).empty();
}

QString sendAsked(const QString& answer, const Ledger& ledger, const Wish& wish, AppLanguage language) {
    bool vietnamese = language == AppLanguage::vi;
    auto truth = truthAboutSending(answer, ledger, wish, vietnamese);
    if (truth) return wish.send() || answer.startsWith(*truth) ? *truth : *truth + "\n\n" + answer;
    if (!wish.send() || ledger.concludesSending() || SpokenText::asksBack(answer)) return answer;
    // Who reads why it did not go needs no further word.
    auto stance = stanceOf(answer, Saying(wish.request), ledger.tried);
    if (stance != Stance::claims && stance != Stance::shows) return answer;
    return (vietnamese ? "Chưa gửi: trong yêu cầu này chưa có tin nào được bạn duyệt và gửi đi."
                       : "Not sent: nothing was approved and sent in this request.")
           + QString("\n\n") + answer;
}

QString actionsChecked(const QString& answer, const Ledger& ledger, const Wish& wish, AppLanguage language) {
    bool vietnamese = language == AppLanguage::vi;
    std::vector<QString> names;
    for (const auto& claim : unconfirmedActions(answer, ledger, wish))
        names.push_back(vietnamese ? claim.name.vi : claim.name.en);
    if (names.empty()) return answer;
    auto warning =
        vietnamese
            ? "Chưa xác nhận được: " + Text::joined(names, ", ")
                  + ". Không công cụ nào trong yêu cầu này cho thấy việc đó đã xảy ra — bạn kiểm tra lại "
                    "trên màn hình giúp."
            : "Not confirmed: " + Text::joined(names, ", ")
                  + ". Nothing in this request showed it happened — please check on the screen.";
    return answer.startsWith(warning) ? answer : warning + "\n\n" + answer;
}

} // namespace orvane::HonestyFilter
