/*
 * Checks the preview that stands between a prepared action and its confirmation. The static
 * preview() turns a waiting approval into what is shown, or into nothing when it cannot tell what
 * would be sent; drawn() and spoken() put that into words for the eye and the ear. A shown preview
 * is confirmed by a held thumb, or by a click where there is no camera. Either counts once the
 * reading time has passed and noteRead() was called, and show() starts both conditions over.
 */
#include "ui/send/SendPreviewModel.h"

#include "safety/OutboundDraft.h"
#include "ui/send/PreviewStyle.h"

#include <gmock/gmock.h>

namespace orvane {
namespace {

using Kind = SendKind;
using Preview = SendPreviewModel::Preview;

// Builds the approval as an agent would send it. The tool's name stays empty, since the outcome
// depends on its nature and the arguments.
AgentEvent::AwaitingApproval waiting(JsonObject arguments, ToolNature nature) {
    return {{"", std::move(arguments)},
            QUuid::createUuid(),
            1500ms,
            std::make_shared<const Tool>(Tool{.nature = std::move(nature)})};
}
std::optional<Preview> sending(JsonObject arguments) {
    return SendPreviewModel::preview(waiting(std::move(arguments), {.sends = true, .hasPreview = true}));
}

TEST(SendPreviewModel, ShowsADraftAsTheSendToolPreparedIt) {
    OutboundDraft draft{.kind = Kind::email,
                        .recipients = {"an@example.com", "bo@example.com"},
                        .subject = "",
                        .body = "Hello",
                        .app = "Thunderbird",
                        .window = "Write",
                        .area = QRectF(10, 20, 300, 40),
                        .attachments = {"a.pdf", "b.png", "c.txt", "c.txt"}};
    // These two are not part of the draft but are added to its arguments, and both are strings.
    auto arguments = draft.arguments();
    arguments.set("already_sent", "09:12");
    arguments.set("first_time", "1");
    auto call = waiting(arguments, {.sends = true, .hasPreview = true});
    Preview expected{
        .requestID = call.approval,
        .kind = Kind::email,
        .recipients = "an@example.com, bo@example.com",
        .subject = "",
        .body = "Hello",
        .app = "Thunderbird",
        .window = "Write",
        .area = draft.area,
        .attachments = {{"a.pdf", "/home/an/a.pdf"}, {"b.png", {}}, {"c.txt", {}}, {"c.txt", {}}},
        .alreadySent = "09:12",
        .firstTime = true};
    EXPECT_EQ(SendPreviewModel::preview(call, {{"a.pdf", "/home/an/a.pdf"}, {"c.txt", "/home/an/c.txt"}}),
              expected);

    EXPECT_FALSE(sending({})) << "nobody knows what it sends";
    // The kind is compared exactly, so a capital letter already makes it unknown.
    EXPECT_FALSE(sending({{"kind", "Email"}}));
    EXPECT_FALSE(SendPreviewModel::preview(waiting({{"kind", "email"}}, {})));
    // The flag is the string "1"; a JSON true does not count as a first time.
    EXPECT_FALSE(sending({{"kind", "post"}, {"first_time", true}})->firstTime);
}

TEST(SendPreviewModel, TakesOnlyPlacesThatThereAre) {
    // Parts that are empty or no number are skipped, and exactly four must remain. Width and
    // height must be above zero, while a negative x is allowed, as on a screen to the left of the
    // main one.
    const std::pair<const char*, std::optional<QRectF>> cases[] = {
        {"10,20,300,40", QRectF(10, 20, 300, 40)},
        {"10,,20,300,40", QRectF(10, 20, 300, 40)},
        {"10,x,20,300,40", QRectF(10, 20, 300, 40)},
        {"-10,20,300,40", QRectF(-10, 20, 300, 40)},
        {"10,20,300", {}},
        {"10,20,300,40,5", {}},
        {"10,20,0,40", {}},
        {"10,20,300,-40", {}},
        {"nan,20,300,40", {}},
        {"10,20,inf,40", {}},
        {"", {}},
    };
    for (const auto& [text, place] : cases)
        EXPECT_EQ(sending({{"kind", "email"}, {"area", text}})->area, place) << text;
}

TEST(SendPreviewModel, ShowsAControlThatIsAboutToBePressed) {
    auto pressing = [](JsonObject arguments) {
        return *SendPreviewModel::preview(waiting(std::move(arguments), {.hasPreview = true}));
    };
    // Unlike sending, pressing needs no arguments: a preview comes even from an empty call, which
    // is why the lambda may dereference it.
    auto bare = pressing({});
    EXPECT_EQ(bare.recipients, "");
    EXPECT_EQ(bare.body, "");
    EXPECT_FALSE(bare.subject);
    EXPECT_EQ(bare.actionTitleKey, L10n::Key::previewConfirmAction);
    auto deletion = pressing({{"label", "Delete"}, {"app", "Files"}, {"window", "Trash"}});
    EXPECT_EQ(deletion.recipients, "Delete");
    // The label stands in for a missing summary. A summary that is present but empty is kept, as
    // the last check shows.
    EXPECT_EQ(deletion.body, "Delete");
    EXPECT_EQ(deletion.subject, "Trash");
    EXPECT_EQ(pressing({{"label", "Delete"}, {"summary", ""}}).body, "");
}

TEST(SendPreviewModel, HidesNothingBehindWhatLooksHarmless) {
    ManualClock clock;
    SendPreviewModel model(clock);
    // The second address contains a letter that only looks like a Latin a, so the ASCII form of
    // its domain is added. The long gap would push "secret" out of sight, so it is shown as a
    // count.
    model.show({.recipients = "lan@example.com, lan@exаmple.com",
                .body = "Hi" + QString(" ").repeated(20'000) + "secret",
                .app = "Firefox",
                .window = "My bank",
                .site = "evil.test"},
               {});
    auto drawn = model.drawn().toMap();
    EXPECT_EQ(drawn["recipients"], "lan@example.com, lan@exаmple.com (xn--exmple-4nf.com)");
    EXPECT_EQ(drawn["body"], "Hi [␣ × 20000] secret");
    // The site comes first because a page chooses its own window title but not its address.
    EXPECT_EQ(drawn["subtitle"], "evil.test · Firefox · My bank") << "a page calls itself as it likes";
}

TEST(SendPreviewModel, SaysAloudWhatItIsAndHowToConfirm) {
    auto say = [](const Preview& preview, bool camera) {
        return SendPreviewModel::spoken(preview, AppLanguage::en, camera);
    };
    // The summary is spoken as it is. Without one, the sentence is put together from the control
    // and its app, and the ending depends on whether a camera can see a thumb.
    auto letter = sending({{"kind", "email"}, {"summary", "An email to An is ready: “Plans”."}});
    EXPECT_EQ(say(*letter, false), "An email to An is ready: “Plans”. Use the button to confirm.");
    EXPECT_EQ(say({.kind = Kind::post,
                   .recipients = "Delete",
                   .app = "Files",
                   .actionTitleKey = L10n::Key::previewConfirmAction},
                  true),
              "Shall I press “Delete” in Files? Hold a thumbs-up to confirm.");
}

struct SendPreviewAnswers : testing::Test {
    ManualClock clock;
    SendPreviewModel model{clock};
    std::vector<QString> answers;
    QUuid first = QUuid::createUuid(), second = QUuid::createUuid();

    SendPreviewAnswers() {
        // Each callback notes how it was called and for which request, so one list shows both the
        // kind and the order of the answers.
        auto note = [this](const char* how) {
            return [this, how](const QUuid& id) {
                answers.push_back(QString(how) + (id == first ? " first" : " second"));
            };
        };
        model.onHoldConfirm = note("held");
        model.onSendButton = note("clicked");
        model.onCancel = note("cancelled");
    }
    void show(const QUuid& id, bool camera = true) {
        model.show({.requestID = id}, {.cameraUsable = camera});
    }
};

TEST_F(SendPreviewAnswers, AHoldCountsForWhatIsShownOnceItWasRead) {
    show(first);
    EXPECT_EQ(model.secondsLeft(), 120);
    clock.advance(750ms);
    // 750 ms is half of the reading time of 1.5 seconds.
    EXPECT_NEAR(model.readiness(), 0.5, 0.01);
    model.startHolding();
    EXPECT_FALSE(model.isHolding()) << "nobody has read it yet";
    clock.advance(750ms);
    EXPECT_FALSE(model.isReady()) << "its end is still out of sight";
    model.startHolding();
    EXPECT_FALSE(model.isHolding());
    // Time alone is not enough: the preview becomes ready when its end has been seen too.
    model.noteRead();
    EXPECT_TRUE(model.isReady());

    model.startHolding();
    clock.advance(500ms);
    EXPECT_NEAR(model.holdProgress(), 0.5, 0.05);
    model.cancelHolding();
    // Cancelling takes the pending hold with it; otherwise it would fire during these two seconds.
    clock.advance(2s);
    EXPECT_THAT(answers, testing::IsEmpty()) << "let go too early";

    // A hold ends with the preview for which it began.
    model.startHolding();
    // 900 ms is just short of a full hold, so a hold that survived the change would confirm the
    // second preview almost at once.
    clock.advance(900ms);
    show(second);
    clock.advance(5s);
    EXPECT_THAT(answers, testing::IsEmpty());

    // Five seconds have passed, so the reading time is over, but noteRead() was called for the
    // first preview and does not carry over.
    model.startHolding();
    EXPECT_FALSE(model.isHolding()) << "that was another text";
    model.noteRead();
    model.startHolding();
    // A hold takes 990 ms, and the answer comes on the last of them, not before.
    clock.advance(989ms);
    EXPECT_THAT(answers, testing::IsEmpty());
    clock.advance(1ms);
    EXPECT_THAT(answers, testing::ElementsAre("held second"));
    // It was refused, for the window was covered: the button lives on.
    model.startHolding();
    // The model does not close after an answer, so a full new hold reports the same request again.
    clock.advance(1s);
    EXPECT_THAT(answers, testing::ElementsAre("held second", "held second"));

    model.confirm();
    EXPECT_EQ(answers.size(), 2) << "a click is not enough while the camera can see a thumb";
    model.clear();
    // After clear() there is no request to name, so neither call may report one.
    model.confirmHeld();
    model.cancel();
    EXPECT_EQ(answers.size(), 2);
    // No timer may remain, or an idle window would keep waking up.
    EXPECT_FALSE(clock.nextTimer()) << "it rests while nothing is shown";
}

TEST_F(SendPreviewAnswers, WithoutACameraAClickCountsOnceItWasRead) {
    show(first, false);
    model.confirm();
    EXPECT_THAT(answers, testing::IsEmpty());
    clock.advance(1500ms);
    model.confirm();
    EXPECT_THAT(answers, testing::IsEmpty());
    model.noteRead();
    // Without a camera a hold cannot have happened, so this leaves no entry and the click after it
    // is the first answer.
    model.confirmHeld();
    model.confirm();
    model.cancel();
    EXPECT_THAT(answers, testing::ElementsAre("clicked first", "cancelled first"));
    clock.advance(200s);
    // The countdown from 120 stops at zero and does not turn negative.
    EXPECT_EQ(model.secondsLeft(), 0);
}

TEST(PreviewStyle, FindsInitialsInNamesAndAddresses) {
    // Up to two initials come from the part before the first comma or the @, one for each word
    // that starts with a letter: "3rd" is skipped, so "3rd floor desk" gives FD. An empty part
    // before a comma is passed over, but one made of blanks is taken and gives nothing. Letters
    // beyond ASCII are capitalised too.
    const std::pair<const char*, const char*> cases[] = {
        {"ann lee", "AL"},
        {"Ann Marie Lee", "AM"},
        {"ann_lee+news@example.com", "AL"},
        {"Ann Lee, Bo Kim", "AL"},
        {", Bo Kim", "BK"},
        {"  , Bo Kim", ""},
        {"3rd floor desk", "FD"},
        {"+1 555 0100", ""},
        {"ñandu ölz", "ÑÖ"},
        {"", ""},
        {"@example", ""},
    };
    for (const auto& [name, initials] : cases) EXPECT_EQ(PreviewStyle::initials(name), initials) << name;
}

} // namespace
} // namespace orvane
