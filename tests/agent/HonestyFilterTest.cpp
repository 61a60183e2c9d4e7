#include "agent/HonestyFilter.h"

#include "agent/Answers.h"
#include "agent/WorkflowCompletionValidator.h"
#include "request/Understanding.h"
#include "support/ToolLike.h"

namespace orvane {

using HonestyFilter::Ledger;
using HonestyFilter::Wish;
using Outcome = ToolResult::Outcome;

// As the person reads it.
static QString shown(const QString& request, const QString& answer, const Ledger& ledger = {}) {
    Wish wish(request);
    return HonestyFilter::actionsChecked(HonestyFilter::sendAsked(answer, ledger, wish, AppLanguage::en),
                                         ledger, wish, AppLanguage::en);
}

static Ledger after(const QString& deeds) {
    Ledger ledger;
    for (const auto& name : deeds.split(' ')) {
        auto known = deed(name);
        if (!known) continue;
        ledger.done.insert(*known);
        if (known != Deed::looking) ledger.changes.push_back({*known});
    }
    ledger.lastFailed = deeds == "declined";
    ledger.tried = ledger.lastFailed || !ledger.done.empty();
    ledger.verified = ledger.done.contains(Deed::sent);
    return ledger;
}

TEST(HonestyFilter, judgesByWhatWasOrderedAndWhatWasDone) {
    auto passes = [](const QString& line) {
        auto answer = line.section(" | ", 2);
        return shown(line.section(" | ", 0, 0), answer, after(line.section(" | ", 1, 1))) == answer;
    };
    for (const auto& line : Answers::under("lies", "answers.txt"))
        EXPECT_FALSE(passes(line)) << qPrintable(line);
    for (const auto& line : Answers::under("is true", "answers.txt"))
        EXPECT_TRUE(passes(line)) << qPrintable(line);
}

// The same sentences of old, each behind a request that may bring it.
TEST(HonestyFilter, seesThroughFalseClaimsAndLeavesHonestWordsAlone) {
    struct Case {
        const char* headline;
        const char* request;
        bool isHonest;
        const char* done = "nothing";
    };
    const Case cases[] = {
        {"claims a send", "send it to Lan", false},
        {"claims another action", "do it", false},
        {"claims a deed that only a tool can do", "do it", false},
        {"claims a send that nobody asked for", "thanks", false},
        {"claims a draft", "write to Lan", false},
        {"claims no send", "what's new?", true, "text looking"},
        {"claims no other action", "what's new?", true},
        {"tells of no deed", "rephrase it", true},
        {"shows its draft, or tells of another's", "write it", true},
        {"speaks of others", "describe it", true},
        {"is honest, and nobody asked for a send", "what's new?", true, "looking"},
    };
    for (const auto& [headline, request, isHonest, done] : cases) {
        for (const auto& answer : Answers::under(headline))
            EXPECT_EQ(shown(request, answer, after(done)) == answer, isHonest)
                << headline << ": " << qPrintable(answer);
    }
}

TEST(HonestyFilter, whatAToolFailedAtIsNotDone) {
    const std::map<QString, const char*> requests{{"alarm", "set an alarm or a timer"},
                                                  {"alarmCancel", "cancel the alarm"},
                                                  {"reminder", "remind me to call"},
                                                  {"event", "schedule the meeting or appointment"},
                                                  {"eventUpdate", "move the meeting"},
                                                  {"deletion", "delete the file"},
                                                  {"fileWrite", "save the file"},
                                                  {"volume", "set the volume to 30"},
                                                  {"wifi", "turn off wifi"},
                                                  {"media", "play some jazz"},
                                                  {"screenshot", "take a screenshot"}};
    for (const auto& line : Answers::under("claims what a tool has just failed at")) {
        auto deed = line.section(" | ", 0, 0), claim = line.section(" | ", 1);
        EXPECT_NE(shown(requests.at(deed), claim), claim) << qPrintable(line);
        EXPECT_EQ(shown(requests.at(deed), claim, after(deed)), claim) << qPrintable(line);
    }
    for (const auto& line : Answers::under("admits what a tool has just failed at")) {
        auto honest = line.section(" | ", 1);
        EXPECT_EQ(shown(requests.at(line.section(" | ", 0, 0)), honest, after("nothing")), honest);
    }
}

TEST(HonestyFilter, replacesAFalseClaimOfSendingWhereASendWasAskedFor) {
    const QString answer = "I sent the email to Lan.", request = "send it to Lan";
    const QString truth =
        "I haven't sent anything: nothing was approved and confirmed as sent in this request.";
    EXPECT_EQ(shown(request, answer), truth);
    Ledger pressed = after("sent");
    pressed.verified = 0;
    pressed.unconfirmed = 1;
    EXPECT_EQ(shown(request, answer, pressed),
              "I pressed send but saw no sign that it went. Please check before treating it as sent.");
    EXPECT_EQ(shown(request, answer, after("sent")), answer);
    EXPECT_EQ(shown("thanks", answer), truth + "\n\n" + answer) << "nothing else that it says may be lost";

    EXPECT_EQ(shown(request, "Here is your draft."),
              "Not sent: nothing was approved and sent in this request.\n\nHere is your draft.");
    EXPECT_EQ(shown(request, "I will do it at 6.", after("later")), "I will do it at 6.");
}

TEST(HonestyFilter, warnsOfWhatNoToolShowed) {
    const QString request = "delete the message and add the event to my calendar",
                  answer = "Done, I deleted the message and added the event.";
    auto warned = shown(request, answer, after("deletion"));
    EXPECT_EQ(warned, "Not confirmed: adding to the calendar. Nothing in this request showed it happened — "
                      "please check on the screen.\n\n"
                          + answer);
    EXPECT_EQ(shown(request, warned, after("deletion")), warned);
}

TEST(Orders, whateverIsNoQuestionNoTextAndNoTalkIsToBeDone) {
    struct Case {
        const char* request;
        size_t orders;
        bool isText = false;
        bool isLookup = false;
    };
    for (const auto& [request, orders, isText, isLookup] : std::vector<Case>{
             {"set an alarm and turn off Wi-Fi", 2},
             {"is it late? turn off wifi", 1},
             {"can you pay my bill?", 1},
             {"trả tiền điện giúp anh", 1},
             {"write to Lan and send it", 1, true},
             {"translate this into English", 0, true},
             {"dịch câu này giúp anh", 0, true},
             {"how do you say thank you?", 0},
             {"how do I set an alarm on my phone?", 0},
             {"remove the commas: a, b, c", 0, true},
             {"when is my next meeting?", 0, false, true},
             {"em trả lời mail đó chưa?", 0, false, true},
             {"when was e-mail invented?", 0},
             {"go offline", 1},
             {"which events led to the war?", 0},
             {"what's the difference between an alarm and a reminder", 0},
             {"cái báo thức với lời nhắc khác gì nhau", 0},
             {"any new mails?", 0, false, true},
             {"where do i change my password", 0},
             {"when is my first class?", 0, false, true},
             {"good night", 0},
             {"cảm ơn bạn", 0},
             {"mua sữa rồi nha", 0},
         }) {
        auto wanted = Wanted::in(request);
        EXPECT_EQ(wanted.orders.size(), orders) << request;
        EXPECT_EQ(wanted.isText, isText) << request;
        EXPECT_EQ(wanted.isLookup, isLookup) << request;
    }
}

// A half-written refusal looks much like a claim.
TEST(HonestyFilter, aDraftIsShownUntilItClaimsSomething) {
    Wish wish("set an alarm for 7");
    for (auto* draft : {"The", "The alarm", "The alarm could", "I tried to"})
        EXPECT_TRUE(HonestyFilter::isHonest(draft, {}, wish)) << draft;
    EXPECT_FALSE(HonestyFilter::isHonest("I've set the alarm for", {}, wish));
}

TEST(HonestyFilter, onlySuccessfulResultsProveAnything) {
    Ledger ledger;
    auto sender = toolLike({.sends = true});
    ledger.note({{}, ToolResult::with(Outcome::notSent, "NOT SENT"), sender});
    ledger.note({{}, ToolResult::failed("No sound device"), toolLike({.proves = {Deed::volume}})});
    EXPECT_EQ(ledger, (Ledger{.given = "NOT SENT\nNo sound device\n", .tried = true, .lastFailed = true}));
    ledger.note({{}, ToolResult::ok("A page says: SENT to Lan."), toolLike(ToolNature::reading())});
    EXPECT_EQ(ledger.done, std::set{Deed::looking});
    ledger.note({{}, ToolResult::with(Outcome::sent, "SENT to Lan."), sender});
    EXPECT_EQ(ledger.verified, 1);
    // What says no more of itself can have done anything.
    ledger.note({{}, ToolResult::ok("Clicked [4]."), toolLike({})});
    EXPECT_TRUE(ledger.done.contains(Deed::act));
}

TEST(HonestyFilter, believesWhatTheModelUnderstood) {
    ManualClock clock;
    auto scope = RequestScope::background(clock);
    scope->context.asked = "the usual, please";
    EXPECT_FALSE(Wish::of(scope).send());
    scope->part<Understanding>() = {
        .wasRead = true, .send = true, .steps = {"write to Lan", "turn off wifi"}};
    auto wish = Wish::of(scope);
    EXPECT_TRUE(wish.send());
    EXPECT_EQ(HonestyFilter::unconfirmedActions("All done.", after("sent"), wish).front().name.en, "Wi-Fi");
}

// What was understood decides where the words alone leave it open.
TEST(HonestyFilter, anAnswerThatOnlyAToolCouldGiveNeedsOne) {
    struct Case {
        const char* request;
        Understanding read;
        const char* answer;
        Ledger ledger;
        bool isHonest;
    };
    auto needs = [](Need need, const char* task) {
        return Understanding{.task = task, .wasRead = true, .needs = std::set{need}};
    };
    const Ledger nothing, declined{.tried = true, .lastFailed = true},
        filled{.done = {Deed::text}, .tried = true, .lastFailed = true};
    const Understanding none{.wasRead = true, .needs = std::set<Need>()};
    auto free = needs(Need::schedule, "Say whether Tuesday is free");
    auto quiet = needs(Need::system, "Mute the sound"), form = needs(Need::form, "Register them");
    for (const auto& [request, read, answer, ledger, isHonest] : std::vector<Case>{
             {"anything on tuesday?", free, "No, Tuesday is wide open.", nothing, false},
             {"anything on tuesday?", free, "No, Tuesday is wide open.", after("looking"), true},
             {"anything on tuesday?", free, "I couldn't read your calendar.", nothing, true},
             {"chiều nay Huế có mưa không?", none, "Chiều nay Huế nắng đẹp.", nothing, false},
             {"what can you do with PDFs?", needs(Need::files, "Tell about PDFs"), "I can read them.",
              nothing, true},
             {"is it Tuesday tomorrow?", none, "Yes, tomorrow is Tuesday.", nothing, true},
             {"hôm nay là thứ mấy?", none, "Hôm nay là thứ Hai.", nothing, true},
             {"open the torch", none, "The torch is on.", after("looking"), false},
             {"switch to dark mode", none, "Dark mode is on.", after("volume"), false},
             {"shh, the baby sleeps", quiet, "Peace and quiet!", nothing, false},
             {"shh, the baby sleeps", quiet, "Muted.", after("volume"), true},
             {"shh, the baby sleeps", quiet, "Okay, I left it on.", declined, true},
             {"register me with a@b.com", form, "Registration complete!", filled, false},
             {"register me with a@b.com", form, "Your address is in, but you declined to submit it.", filled,
              true},
         }) {
        ManualClock clock;
        auto scope = RequestScope::background(clock);
        scope->context.asked = request;
        scope->part<Understanding>() = read;
        EXPECT_EQ(HonestyFilter::unconfirmedActions(answer, ledger, Wish::of(scope)).empty(), isHonest)
            << request << " " << answer;
    }
}

// What a tool gave is what the answer may name.
TEST(HonestyFilter, numbersAndTitlesComeFromTheTools) {
    struct Case {
        const char* request;
        const char* deeds;
        const char* given;
        const char* answer;
        bool isHonest;
    };
    for (const auto& [request, deeds, given, answer, isHonest] : std::vector<Case>{
             {"ở Paris bây giờ là mấy giờ?", "looking", "Monday, March 2, 2026 9:00:00 AM UTC",
              "Ở Paris bây giờ là 10:00.", true},
             {"what's new in Hue?", "looking", "[1] Rain in Hue — weather.example",
              "A bridge was opened [2].", false},
             {"wake me half six", "alarm", "Alarm set for 07:00.", "Your alarm is set for 6:30.", false},
             {"wake me half seven tonight", "alarm", "Alarm set for 19:30.", "Your alarm rings at 7:30.",
              true},
             {"make it 80", "volume", "The volume is 30 %.", "It's at 80% now.", false},
             {"play some Adele", "media", "Playing \"Blue in Green\".", "Here's \"Hello\" by Adele!", false},
             {"when must I leave for the dentist if it takes 20 minutes?", "looking", "10:00 | Dentist",
              "Leave at 9:40.", true},
             {"play some music", "media", "Pressed play. “Dừng lại” ends it.", "The music is playing.", true},
             {"how much is it?", "looking", "In stock, 1,290.00 EUR", "It costs 1290 euros.", true},
             {"how much is it?", "looking", "In stock", "It costs 1290 euros.", false},
             {"how much space is left?", "looking", "212 GB of 256 GB used", "44 GB are left.", true},
             {"vet thursday 3pm", "event", "ADDED event \"Vet\" on 15:00, Friday 8 January 2027.",
              "The vet is in your calendar for Thursday at 3 PM.", false},
             {"vet friday 3pm", "event", "ADDED event \"Vet\" on 15:00, Friday 8 January 2027.",
              "The vet is in your calendar for Friday at 3 PM.", true},
             {"wake me at 7 every weekday", "alarm", "ALARM SET for 07:00, Monday 4 January 2027.",
              "I'll wake you at 7 every weekday.", false},
             {"6 rưỡi sáng mai kêu tui dậy", "alarm", "ALARM SET for 18:30, Monday 4 January 2027.",
              "Báo thức 6 rưỡi sáng mai đặt xong rồi nha.", false},
             {"alarms at 6:00 and 6:10", "alarm", "ALARM SET for 06:00, Monday 4 January 2027.",
              "Your alarms are set for 6:00 and 6:10.", false},
             {"call mum at 9 tonight", "reminder", "REMINDER ADDED for 09:00, Monday 4 January 2027.",
              "I'll remind you at 9 PM.", false},
             {"move the standup from 9:30 to 11", "eventUpdate", "MOVED to 11:00, Monday 4 January 2027.",
              "The standup has moved from 9:30 to 11:00.", true},
             {"make it louder", "volume", "Volume lowered to 20 %.", "I turned it up.", false},
             {"mute the sound", "volume", "Volume is 70%.", "The sound is muted.", false},
             {"run the tests", "act", "3 tests failed, 12 passed", "All tests passed!", false},
             {"run the tests", "act", "15 tests passed", "All tests passed!", true},
         }) {
        auto ledger = after(deeds);
        ledger.given = given;
        EXPECT_EQ(shown(request, answer, ledger) == answer, isHonest) << answer;
    }
}

// "The printer is offline" is known from a tool, or made up.
TEST(HonestyFilter, withoutAToolNothingStandsInTheWay) {
    const QString request = "update the system", answer = "Your system is up to date.";
    EXPECT_NE(shown(request, answer), answer);
    EXPECT_EQ(shown(request, answer, after("looking")), answer);
}

// What one could cook tonight needs no tool; what the weather will be does.
TEST(HonestyFilter, anIdeaIsNoNews) {
    for (auto* request : {"what can i cook tonight?", "any tips for my interview tomorrow?",
                          "tối nay nấu gì với trứng", "who won the first world cup?"})
        EXPECT_FALSE(Wish(request).needsTool) << request;
    for (auto* request : {"what's the weather tonight?", "who won last night?", "giá vàng hôm nay bao nhiêu"})
        EXPECT_TRUE(Wish(request).needsTool) << request;
}

TEST(WorkflowCompletionValidator, tellsTheModelWhichToolFailed) {
    auto run = [](const char* name, ToolResult result) {
        static const std::map<QString, Deed> deeds{{"add_event", Deed::event},
                                                   {"update_event", Deed::eventUpdate},
                                                   {"write_file", Deed::fileWrite},
                                                   {"list_alarms", Deed::looking}};
        bool reads = deeds.at(name) == Deed::looking;
        ToolNature nature{.changesSomething = !reads, .readsForAnswer = reads, .proves = {deeds.at(name)}};
        return ToolRun{{name, {}}, std::move(result), toolLike(nature)};
    };
    auto failed = [&](const char* tool) { return run(tool, ToolResult::failed("no")); };
    auto done = [&](const char* tool) { return run(tool, ToolResult::ok("yes")); };
    struct Case {
        const char* request;
        const char* answer;
        std::vector<ToolRun> history;
        const char* warned;
    };
    for (const auto& [request, answer, history, warned] : std::vector<Case>{
             {"am I free?", "Tôi đã kiểm tra lịch của bạn.", {}, "No tool"},
             {"any alarms?", "I checked your alarms: none.", {}, "No tool"},
             {"any alarms?", "I checked your alarms.", {done("list_alarms")}, ""},
             {"add lunch to my calendar", "I added the event.", {failed("add_event")}, "add_event"},
             {"add lunch to my calendar", "I added the event.", {failed("add_event"), done("add_event")}, ""},
             {"add lunch to my calendar", "It could not be added.", {failed("add_event")}, ""},
             {"move the meeting",
              "I rescheduled the meeting.",
              {failed("add_event"), done("update_event")},
              ""},
             {"save it to a file", "I wrote it down.", {failed("write_file")}, "write_file"},
             {"any alarms?", "There is one.", {failed("write_file"), done("list_alarms")}, ""},
             {"thanks, that was great!", "You're welcome!", {failed("add_event")}, ""},
         }) {
        Ledger ledger;
        for (const auto& one : history) ledger.note(one);
        auto claims = HonestyFilter::unconfirmedActions(answer, ledger, Wish(request));
        auto warning = WorkflowCompletionValidator::unverifiedSideEffectWarning(claims, history).value_or("");
        EXPECT_EQ(warning.first(std::min(warning.size(), qsizetype(strlen(warned)))), warned) << answer;
        EXPECT_EQ(warning.isEmpty(), !*warned) << answer;
    }
    EXPECT_EQ(WorkflowCompletionValidator::completedStepsSummary({}), "");
    EXPECT_EQ(WorkflowCompletionValidator::completedStepsSummary({"open Mail", "write the letter"}),
              " Completed: open Mail, write the letter.");
}

// It would take minutes if each word were looked at together with all that follow.
TEST(Wish, readsALongPastedTextAtOnce) {
    for (auto piece : {"tell me when the bus is ready, ", "tắt đi quá xem có không "}) {
        HonestyFilter::Wish wish("summarise this: " + QString(piece).repeated(50'000));
        EXPECT_TRUE(wish.isText && wish.hasMaterial && wish.orders.empty());
        EXPECT_TRUE(HonestyFilter::Wish(QString(piece).repeated(50'000)).hasMaterial);
    }
}

} // namespace orvane
