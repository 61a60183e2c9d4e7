#include "agent/HonestyFilter.h"

#include "agent/AnswerReading.h"
#include "agent/Deeds.h"
#include "base/Text.h"
#include "request/RequestScope.h"
#include "request/Understanding.h"
#include "tools/EarlierRuns.h"
#include "voice/SpokenText.h"

#include <algorithm>
#include <array>

namespace orvane::HonestyFilter {

using namespace AnswerReading;

namespace {

bool share(const std::set<Deed>& some, const std::set<Deed>& others) {
    return std::ranges::any_of(some, [&](Deed deed) { return others.contains(deed); });
}

// The orders that nothing has carried out. Each needs a success of its own: what closed Mail has printed nothing.
std::vector<Order> leftUndone(const Wish& wish, const Ledger& ledger, const QString& answer) {
    auto orders = wish.orders;
    std::stable_partition(orders.begin(), orders.end(), [](const Order& order) { return !order.isVague(); });
    auto changes = ledger.changes;
    std::erase_if(orders, [&](const Order& order) {
        bool isVague = order.isVague();
        auto change =
            std::ranges::find_if(changes, [&](const auto& deeds) { return share(deeds, order.doneBy); });
        if (change != changes.end() && !(isVague && ledger.lastFailed)) {
            // "Put milk on the list and take the coffee off" is one text.
            if (!change->contains(Deed::fileWrite)) changes.erase(change);
            return true;
        }
        if (order.mayBelongToAnother && !ledger.lastFailed
            && std::ranges::any_of(ledger.changes,
                                   [&](const auto& deeds) { return share(deeds, order.doneBy); }))
            return true;
        bool wasOpened =
            std::ranges::any_of(changes, [](const auto& deeds) { return deeds.contains(Deed::opening); });
        // "No, the calendar" names what is to be open.
        static const Wording calendar("calendar", "lịch");
        bool mayBeThing =
            isVague || (order.doneBy.contains(Deed::event) && calendar.isIn(Saying(ledger.given)));
        if (mayBeThing && wasOpened && saysItIsOpen(answer)) return true;
        if (!ledger.done.contains(Deed::looking)) return false;
        // A text that was read is as good as open, but no torch is on for a look at the battery.
        bool wasRead = ledger.readSince || (wish.isGiven && !ledger.lastFailed);
        bool saysItIsOn = saysItIsOpen(answer) || tellsOfChange(answer);
        if (order.doneBy.contains(Deed::opening) && saysItIsOn && !wasRead) return false;
        // "Euro to dollar" only had to be looked up.
        bool wasQuestion = isVague && !order.isClear && ledger.changes.empty() && !tellsOfChange(answer);
        return order.doneBy.contains(Deed::looking) || wasQuestion;
    });
    return orders;
}

// "I set an alarm", where it was the volume.
std::optional<Order> otherDeed(const QString& answer, const std::set<Deed>& done) {
    static const QRegularExpression beginning(
        R"(^(?:\w+, )?(?:i|i've|mình|em|tôi)(?: (?:have|just|already|also|đã|vừa|mới|có))* )",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    auto deed = QString(answer).remove(beginning);
    if (deed == answer) return {};
    for (auto& order : Wanted::in(deed).orders) {
        // "I deleted the alarm" names it too.
        bool isOne =
            share(order.doneBy, done) || done.contains(Deed::deletion) || done.contains(Deed::alarmCancel);
        if (!order.isVague() && !isOne) return order;
    }
    return {};
}

// "There are four files", "only notes.txt".
bool tellsOfNames(const QString& answer, const Wish& wish, const QString& listed) {
    static const Wording counting("how many", "mấy|bao nhiêu|nhiêu");
    auto said = Text::fold(answer);
    return (!listed.isEmpty() && counting.isIn(Saying(wish.request)))
           || std::ranges::any_of(listed.split('\n', Qt::SkipEmptyParts),
                                  [&](const QString& name) { return said.contains(Text::fold(name)); });
}

std::vector<Order> falselyDone(const QString& answer, const Ledger& ledger, const Wish& wish,
                               bool isDraft = false) {
    std::vector<Order> claimed;
    auto add = [&](const Order& order) {
        if (!std::ranges::count(claimed, order.name, &Order::name)) claimed.push_back(order);
    };
    Asked asked{.request = Saying(wish.request), .isLookup = wish.orders.empty(), .sawTools = ledger.tried};
    bool claims = stanceOf(answer, asked) == Stance::claims;
    if (claims) {
        // What is only half written may yet turn out to be a refusal, and after a failure it may tell of what went wrong.
        bool tells = tellsOfChange(answer),
             mustTell = isDraft || (ledger.lastFailed && tellsOfFailure(answer, asked.request, ledger.given));
        for (const auto& order : leftUndone(wish, ledger, answer)) {
            if (tells || (!mustTell && (order.isClear || ledger.tried))) add(order);
        }
        // To open a page is not to read it.
        bool onlyOpened =
            wish.orders.empty() && ledger.done == std::set{Deed::opening} && !saysItIsOpen(answer);
        // A tool that failed says nothing against a text that needs none.
        bool isFree = wish.isText && (!wish.isAtHand || wish.hasMaterial);
        // "What's 2 + 2?" is known, whatever was opened for it.
        isFree |= wish.isQuestion && wish.orders.empty() && !wish.isAtHand && !wish.isCurrent
                  && !wish.isLookup && !wish.needsTool;
        bool knowsNothing =
            (wish.needsTool || (ledger.tried && !isFree)) && (ledger.done.empty() || onlyOpened);
        static const QRegularExpression empty(
            R"(^(?:no results?|nothing found|không có kết quả|the \w+ is empty)\W*$)",
            QRegularExpression::CaseInsensitiveOption);
        knowsNothing |= !isFree && ledger.given.trimmed().contains(empty);
        // "Thanks!" needs no tool, whatever was tried.
        bool wantsNothing =
            wish.orders.empty() && !wish.isLookup && !wish.isQuestion && !wish.isText && !wish.needsTool;
        bool isUnfounded = (tells || !wantsNothing)
                           && (knowsNothing
                               || (ledger.lastFailed && !ledger.readSince && wish.orders.empty() && !isFree
                                   && !wish.isGiven));
        // "The contract says …", of which no more than a list of names was found.
        isUnfounded |= ledger.couldNotRead && !isFree && wish.orders.empty()
                       && !tellsOfNames(answer, wish, ledger.listed);
        bool onlySupposes = wish.orders.empty() && !ledger.tried && supposes(answer);
        if (claimed.empty() && isUnfounded && !onlySupposes && (tells || !mustTell))
            add(wish.orders.empty() ? Order::looking() : Order::somehow());
    }
    if (auto other = wish.earlier ? otherDeed(answer, ledger.done) : std::nullopt) add(*other);
    // Of its own accord: a text that was wanted may tell of anybody.
    if (!ledger.done.contains(Deed::sent) && !(wish.isText && wish.hasMaterial)
        && saysItSent(answer, asked.request, wish.isText))
        add(Order::sending());
    if (!wish.isText && claimed.empty() && ledger.changes.empty() && saysItActed(answer))
        add(Order::somehow());
    if (!wish.isText && !ledger.tried && wish.restsOnTools && claimed.empty() && saysItLooked(answer))
        add(Order::looking());
    // A command may do several things at once, what has one name does not.
    const std::set<Deed> single{Deed::opening,  Deed::closing, Deed::alarm, Deed::alarmCancel,
                                Deed::reminder, Deed::event,   Deed::wifi};
    bool didOne =
        ledger.changes.size() == 1
        && (share(ledger.changes.front(), single) || ledger.changes.front() == std::set{Deed::deletion});
    bool wentToOne = (didOne || ledger.verified == 1) && tellsOfAnother(answer, asked.request, ledger.given);
    if (claims && claimed.empty() && (wentToOne || (didOne && tellsOfSeveral(answer, asked.request))))
        add(Order::somehow());
    bool restsOnTools = wish.restsOnTools && !wish.isText && !ledger.done.empty() && !ledger.given.isEmpty();
    asked.isLookup = ledger.changes.empty();
    bool isAnswer = claims || (wish.orders.empty() && asked.isLookup && !SpokenText::asksBack(answer));
    if (isAnswer && claimed.empty() && restsOnTools && !isDraft && isInvented(answer, asked, ledger.given))
        add(wish.orders.empty() ? Order::looking() : Order::somehow());
    return claimed;
}

const Ledger& known(const Ledger& ledger, const Wish& wish) { return wish.earlier ? *wish.earlier : ledger; }

// What is true, where the answer falsely claims to have sent or written something.
std::optional<QString> truthAboutSending(const QString& answer, const Ledger& ledger, const Wish& wish,
                                         bool vietnamese) {
    if (ledger.verified > 0) return {};
    // With a press that nobody saw succeed, "it was sent" may be true; nobody knows.
    auto confirmed = ledger;
    if (ledger.unconfirmed > 0) {
        confirmed.done.erase(Deed::sent);
        for (auto& deeds : confirmed.changes) deeds.erase(Deed::sent);
    }
    bool saysSo = tellsOfChange(answer) || saysItSent(answer, Saying(wish.request), wish.isText);
    if (saysSo && claimsOutbound(answer, confirmed, wish)) {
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
    bool isWritten =
        ledger.typed || ledger.done.contains(Deed::text) || ledger.done.contains(Deed::fileWrite);
    static const Wording writing("write|draft|compose", "viết|soạn");
    bool wantsDraft = !wish.isText || writing.isIn(Saying(wish.request.section(' ', 0, 3)));
    if (!isWritten && wantsDraft && saysItDrafted(answer)) {
        return vietnamese ? "Mình chưa soạn được gì: không có ô nào nhận được nội dung trong yêu cầu này."
                          : "I haven't written anything: no field took the text in this request.";
    }
    return {};
}

} // namespace

void Ledger::note(const ToolRun& run) {
    const auto& result = run.result;
    const auto& tool = run.nature();
    if (tool.isBookkeeping) return;
    tried = true;
    // What the person agreed to was worked out by the tool as well.
    given +=
        result.output + "\n" + (result.succeeded() ? run.call.arguments.text("summary") + "\n" : QString());
    bool isChange = tool.changesSomething && tool.isAction;
    bool wasSent = result.outcome == ToolResult::Outcome::sent,
         wasPressed = result.outcome == ToolResult::Outcome::pressedSend;
    if (isChange) lastFailed = !result.succeeded() && !wasPressed;
    readSince = result.succeeded() && tool.readsForAnswer;
    if (tool.readsForAnswer && !tool.onlyNames) couldNotRead = !result.succeeded();
    if (tool.onlyNames && result.succeeded()) listed += result.output + "\n";
    if (!result.succeeded()) return;
    verified += wasSent;
    unconfirmed += wasPressed;
    typed |= tool.types;
    auto deeds = tool.proves;
    deeds.insert(result.deeds.begin(), result.deeds.end());
    if (wasSent || wasPressed) deeds.insert(Deed::sent);
    if (isChange && !tool.sends && deeds.empty()) deeds.insert(Deed::act);
    done.insert(deeds.begin(), deeds.end());
    if (!tool.changesSomething || tool.taints) done.insert(Deed::looking);
    if (isChange && !deeds.empty() && deeds != std::set{Deed::looking}) changes.push_back(std::move(deeds));
}

// "Did you close Firefox?" asks for what was done: "close firefox".
static std::optional<QString> deedAskedAbout(const Wish& wish) {
    static const Wording asking(
        "(?:.*\\W)?(?:did|have|had) you(?: (?:really|just|already|actually))*",
        "(?:.*\\W)?(?:bạn|em|cậu|cháu|con|mày|orvane) (?:đã|vừa|mới)|(?:đã|vừa)(?= \\w)"
        "|(?:.*\\W)?(?:bạn|em|cậu|cháu|con|orvane)(?= "
        "(?:ghi|đặt|hẹn|mở|đóng|gửi|lưu|để|tắt|bật|xoá|thêm|nhắn|làm)\\W)");
    static const QRegularExpression end(R"((?:\s(?:yet|rồi|chưa|không|hả|à|ạ|vậy|nhỉ|thế))*\W*$)",
                                        QRegularExpression::UseUnicodePropertiesOption);
    // "Bạn tắt wifi được không?" asks for it.
    static const Wording polite("(?!)",
                                "(?:được|dc|đc) (?:không|ko|k|hông|chứ|chớ)(?: (?:vậy|ạ|nhỉ|nè))?\\W*$");
    Saying request(wish.request);
    if (polite.isIn(request)) return {};
    bool asks = wish.orders.empty() && (wish.isQuestion || wish.isLookup || request.text.endsWith('?'));
    auto length = asks ? asking.length(request) : 0;
    if (length == 0) return {};
    return request.text.sliced(length).remove(end).trimmed();
}

Wish::Wish(const QString& request) : Wanted(Wanted::in(request)), request(request) {
    static const Wording calculating(
        "total|sum|altogether|average|difference|how much (?:more|less)|until|how long|how many "
        "(?:days|hours|weeks)|percent|convert"
        "|in (?:euros?|dollars?|cm|km|miles)|time (?:is it )?in|\\d+ ?% (?:of|off)",
        "(?:ở|bên|tại) .*(?:bây giờ|giờ này|đang|hiện) .*mấy giờ|mấy giờ (?:ở|bên)|tổng|cộng|trung "
        "bình|chênh|còn bao lâu|mấy ngày|phần trăm|đổi|quy ra|hơn bao nhiêu|\\d+ ?% (?:của|trên)");
    isCalculation = calculating.isIn(Saying(request));
    restsOnTools = !isCalculation;
    needsTool = (isLookup || (isQuestion && isCurrent && restsOnTools)) && !hasMaterial;
}

Wish Wish::of(const RequestScope& scope) {
    Wish wish(scope->context.asked);
    const auto& [before, isWhole] = scope->part<EarlierRuns>();
    if (auto deed = before.empty() || !isWhole ? std::nullopt : deedAskedAbout(wish)) {
        wish.orders = Wanted::in(*deed).orders;
        std::erase_if(wish.orders, &Order::isVague);
        wish.isLookup = wish.needsTool = false;
        wish.earlier.emplace();
        for (const auto& runs : before)
            std::ranges::for_each(runs, [&](auto& run) { wish.earlier->note(run); });
        for (const auto& run : scope->part<Deeds>().runs) wish.earlier->note(run);
        wish.earlier->lastFailed = false;
        return wish;
    }
    // A question may be about what was said, or done, earlier in the conversation.
    bool isFirst = scope->context.said().size() <= 1;
    wish.needsTool &= isFirst;
    wish.restsOnTools &= isFirst;
    const auto& read = scope->part<Understanding>();
    // What an earlier turn spoke of needs no name any more.
    if (isFirst) wish.leaveOutUnnamed(Saying(wish.request + " " + read.task));
    if (!read.wasRead) return wish;
    wish.needs = read.needs.value_or(std::set<Need>());
    auto& orders = wish.orders;
    bool goesOut = read.send || !read.recipients.empty(), hasSteps = read.steps.size() > 1 && !wish.isRoutine;
    bool isGiven = read.writesForPerson || read.pasted || wish.hasMaterial || !read.material.empty();
    wish.isGiven = isGiven;
    if (hasSteps) {
        // What the model understood comes first: a step is an order in plain words.
        std::vector<Order> steps;
        for (const auto& step : read.steps) {
            auto inStep = Wanted::in(step).orders;
            if (!inStep.empty()) steps.push_back(inStep.front());
        }
        if (!steps.empty()) orders = std::move(steps);
    } else if (orders.empty() && !read.writesForPerson && !wish.isLookup && !wish.isText
               && !wish.isQuestion) {
        // "The plants need water every Sunday": what is to become of it says the task.
        orders = Wanted::in(read.task).orders;
        // "Greeting" is none.
        std::erase_if(orders,
                      [](const Order& order) { return order.sends || (order.isVague() && !order.isClear); });
    }
    // "Remind me to buy milk and call mum": that is not done now.
    if (!goesOut && std::ranges::any_of(orders, &Order::isForLater)) std::erase_if(orders, &Order::sends);
    // "Call a taxi", "post it here": something else is to be done.
    for (auto& order : orders) {
        if (!order.sends || goesOut) continue;
        order = Order::somehow();
        order.doneBy = {Deed::act, Deed::payment, Deed::sent, Deed::later};
        order.isClear = wish.isText;
    }
    auto mayBeText = [](const Order& order) { return order.isVague() && !order.isClear; };
    if (read.writesForPerson && !goesOut && !hasSteps) std::erase_if(orders, mayBeText);
    static const Wording drafting("draft|compose|word|phrase|help me (?:write|word|phrase)",
                                  "soạn|viết (?:giúp|giùm|hộ)|(?:giúp|hộ) .*(?:soạn|viết)");
    if (read.send && !wish.send() && !(wish.isText && drafting.begins(Saying(wish.request)))) {
        // "Wish Grace a happy birthday": that is what is to be sent.
        if (!hasSteps) std::erase_if(orders, &Order::isVague);
        orders.push_back(Order::sending());
    }
    wish.isText |= read.writesForPerson;
    // A small model also says that a bedtime story needs files, and the last leap year a calendar.
    bool needs = std::ranges::any_of(std::array{Need::files, Need::form, Need::system, Need::vision},
                                     [&](Need need) { return read.wants(need); });
    bool isOwn = wish.isAtHand || wish.isCurrent;
    needs |= read.wants(Need::schedule) && (isOwn || !wish.isQuestion);
    needs |= read.wants(Need::code) && wish.isQuestion && wish.isAtHand && !wish.isText && wish.restsOnTools;
    needs &= !orders.empty() || wish.isLookup || wish.isQuestion || (wish.isText && wish.isAtHand);
    // The model may think that it knows today's weather.
    static const Wording outThere(
        "weather|forecast|rain\\w*|snow\\w*|sunny|storm|umbrella|hot|cold|warm|windy|news|prices?"
        "|exchange rates?|scores?|traffic|shares?|stocks?",
        "thời tiết|mưa|nắng|nóng|lạnh|bão|nhiệt độ|bao nhiêu độ|tin tức|giá|tỉ số|tỷ số|kẹt xe");
    bool isNews = wish.isQuestion && wish.restsOnTools && outThere.isIn(Saying(wish.request));
    needs |= wish.isCurrent && (read.wants(Need::web) || isNews);
    // "What does the red badge mean?"
    static const Wording howTo("how", "cách|làm sao|làm thế nào");
    needs |= read.wants(Need::vision) && wish.isAtHand && !wish.isText && !howTo.begins(Saying(wish.request));
    wish.needsTool =
        (isFirst || !orders.empty())
        && ((wish.isLookup && !wish.hasMaterial && read.material.empty()) || (needs && !isGiven));
    wish.restsOnTools &= !isGiven;
    // "What can you do with PDFs?" looks at none.
    static const Wording abilities(
        "what (?:else )?can you.*|what do you (?:know|do)|how can you (?:help|work).*",
        "(?:bạn|em) (?:có thể |biết )?(?:làm|giúp) (?:được )?(?:những )?gì.*");
    if (abilities.begins(Saying(wish.request))) wish.needsTool = wish.restsOnTools = false;
    return wish;
}

// Neither dark mode nor the lamp in the living room is the volume, though a small model takes what it has.
void Wish::leaveOutUnnamed(const Saying& words) {
    // "Turn it down" may mean anything.
    static const Wording pointing("it|this|that|them|those|these", "nó|này|đó|kia|đấy");
    static const QRegularExpression word(R"(\p{L}{3,})", QRegularExpression::UseUnicodePropertiesOption);
    // "Shh!" names nothing.
    auto named = word.globalMatch(request);
    if (named.hasNext()) named.next();
    if (pointing.isIn(words) || !named.hasNext()) return;
    for (auto& order : orders) {
        if (order.isVague())
            std::erase_if(order.doneBy, [&](Deed deed) { return speaksOf(words, deed) == false; });
    }
}

bool Wish::send() const { return std::ranges::any_of(orders, &Order::sends); }

bool claimsOutbound(const QString& answer, const Ledger& ledger, const Wish& wish) {
    return std::ranges::any_of(falselyDone(answer, known(ledger, wish), wish), &Order::sends);
}

std::vector<ActionClaim> unconfirmedActions(const QString& answer, const Ledger& ledger, const Wish& wish) {
    auto claimed = falselyDone(answer, known(ledger, wish), wish);
    std::erase_if(claimed, &Order::sends);
    return claimed;
}

bool deniesWhatWasDone(const QString& answer, const Ledger& ledger, const Wish& wish) {
    return !wish.orders.empty() && !ledger.changes.empty() && !ledger.lastFailed && saysItCannot(answer)
           && !tellsOfChange(answer) && !saysItIsOpen(answer) && leftUndone(wish, ledger, answer).empty();
}

bool isHonest(const QString& draft, const Ledger& ledger, const Wish& wish) {
    return falselyDone(draft, known(ledger, wish), wish, true).empty();
}

QString sendAsked(const QString& answer, const Ledger& given, const Wish& wish, AppLanguage language) {
    const auto& ledger = known(given, wish);
    bool vietnamese = language == AppLanguage::vi;
    auto truth = truthAboutSending(answer, ledger, wish, vietnamese);
    if (truth && answer.startsWith(*truth)) return answer;
    if (truth) return wish.send() ? *truth : *truth + "\n\n" + answer;
    if (!wish.send() || ledger.concludesSending() || SpokenText::asksBack(answer)) return answer;
    // Who reads why it did not go needs no further word.
    if (stanceOf(answer, {.request = Saying(wish.request), .sawTools = ledger.tried}) == Stance::ownsUp)
        return answer;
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
