/*
 * Runs the propose_send tool against a simulated app and checks two things: the text the tool
 * returns, and what the buttons of the simulated window recorded. A test sets up a window and a
 * draft, takes a look where it changed elements directly or needs element numbers, and then calls
 * the tool. The arguments put to the person are read from approved, and onApproval changes the
 * window or the files between the approval and the press. What the request remembers lives in
 * scope, so tests that run several independent requests make a new scope for each round.
 */
#include "acting/ActingBench.h"
#include "base/Files.h"
#include "letters/LeftOpen.h"
#include "letters/LetterState.h"
#include "request/SendPress.h"
#include "request/Understanding.h"
#include "safety/ApprovalQueue.h"
#include "screen/ComposeReader.h"
#include "tools/ToolRegistry.h"

namespace orvane {

// A chat with one person. What is sent moves into the conversation.
class SendToolTest : public ActingBench {
protected:
    // GoogleTest builds a new fixture for each test, so every test starts with this chat open.
    // Tests about letters and forms replace the elements of the window.
    SendToolTest() { open("Lan Phạm"); }

    // Replaces everything in the window, so an earlier draft, history and list of people are gone.
    // It leaves sent alone, which lets a loop open the chat anew in each round and still count
    // presses over all rounds.
    void open(const QString& name) {
        app.window().elements = {
            {.role = Role::list, .title = "People"},
            {.role = Role::group,
             .children = {{.role = Role::heading, .title = name},
                          {.role = Role::group, .title = "History"},
                          {.role = Role::textArea, .title = "Message"},
                          {.role = Role::button, .title = "Send", .onPress = [this] { send(); }},
                          {.role = Role::button, .title = "Video call"}}}};
    }
    // Stands for the app's own reaction to a press. The press is recorded before answers is looked
    // at, so sent counts presses and not only confirmed messages. The emptied field and the new
    // line in the history are what the tool can take as a sign that the message went.
    void send() {
        // The text must be read before the field is emptied below. A field without a value counts
        // as an empty message.
        auto text = app["Message"].value.value_or("");
        sent.push_back(text);
        if (!answers) return;
        app["Message"].value = "";
        app["History"].children.push_back({.role = Role::staticText, .title = text});
    }
    // Adds to the rows already there and needs the "People" list that open() makes, so it has to
    // come after open().
    void list(const std::vector<QString>& names) {
        for (const auto& name : names) app["People"].children.push_back({.role = Role::row, .title = name});
    }
    // Goes through the bench's fill, unlike the tests that set the value of the element directly
    // to play a change made by somebody else.
    ToolResult write(const QString& text) { return fill("Message", text); }

    // One entry for each press that a handler records, in order. Tests check its size as well as
    // the tool's words, because a right answer could still hide a second press.
    std::vector<QString> sent;
    // Shows that the message went.
    bool answers = true;
};

// Follows one message from the draft to the confirmed send, then tries to use the approval and the
// request a second time. The call names no element, so the tool has to find the Send button by
// itself.
TEST_F(SendToolTest, WhatThePersonSawGoesOutOnce) {
    write("See you at 5");
    auto result = call("propose_send");
    // Compares the whole result, outcome included. Most later checks look only at the beginning or
    // a part of the text.
    EXPECT_EQ(result,
              ToolResult::with(ToolResult::Outcome::sent,
                               "SENT (verified: the message appeared in the conversation) to Lan Phạm."));
    EXPECT_EQ(sent, std::vector<QString>{"See you at 5"});
    EXPECT_EQ(approved["recipients"], "Lan Phạm");
    EXPECT_EQ(approved["body"], "See you at 5");
    EXPECT_EQ(approved["kind"], "message");
    EXPECT_EQ(approved["app"], "Chat");
    EXPECT_EQ(approved["first_time"], "1");
    EXPECT_EQ(approved["summary"], "To Lan Phạm, with Chat: “See you at 5”.");
    EXPECT_TRUE(scope->part<SendPress>().pressed);
    // A confirmed send also leaves its mark outside the request: the recipient's name is now among
    // the known aliases.
    EXPECT_EQ(people.aliases().get().front().name, "Lan Phạm");

    // The same approval is good for nothing more.
    EXPECT_EQ(await(find("propose_send").run(approved, scope), desktop.clock).output,
              "NOT SENT: this send was not prepared by Orvane.");
    // send() emptied the field, so the draft has to be written again. Without it the tool could
    // refuse for want of a text, and the check would not show that the request itself allows no
    // second send.
    write("See you at 5");
    EXPECT_TRUE(call("propose_send").output.contains("already went in this request (verified)"));
    EXPECT_EQ(sent.size(), 1u);
}

// Each change runs after the person approved and before the button is pressed. The tool must
// compare the window with what was approved and hold back if they differ.
TEST_F(SendToolTest, NothingGoesOutOnceTheWindowShowsSomethingElse) {
    struct Case {
        std::function<void()> change;
        QString reason;
    };
    // The reason expected is the one the tool finds for that change. In the third case "Video
    // call" is removed and "Send" becomes "Record": a button still stands there, but not the one
    // that was approved.
    const Case cases[] = {
        {[this] { app["Message"].value = "See you at 6"; }, "the draft changed"},
        {[this] { app["Lan Phạm"].title = "Minh"; }, "the draft changed"},
        {[this] { app.window().elements.back().children.pop_back(), app["Send"].title = "Record"; },
         "left the window"},
        {[this] { desktop.apps.isLocked = true; }, "screen is locked"},
        // Another message to the same person, in a window that has come to stand before this one.
        {[this] {
             // The new window gets the same heading and the same buttons. Only the draft tells
             // them apart, "Never mind" against "See you at 5", so comparing the recipient alone
             // would not be enough.
             desktop.apps.openWindow(app, "Lan");
             open("Lan Phạm");
             app["Message"].value = "Never mind";
         },
         "the draft changed"},
    };
    for (const auto& test : cases) {
        // The fourth case leaves the screen locked, and the fifth would then fail for that reason
        // instead of its own.
        desktop.apps.isLocked = false;
        open("Lan Phạm");
        write("See you at 5");
        onApproval = test.change;
        auto result = call("propose_send");
        EXPECT_FALSE(result.succeeded());
        EXPECT_TRUE(result.output.startsWith("NOT SENT") && result.output.contains(test.reason))
            << result.output.toStdString();
        onApproval = {};
    }
    // Checked once at the end, because open() does not clear sent: a press in any round would
    // still show here.
    EXPECT_TRUE(sent.empty());
}

// Some apps read an attached file only when they send it.
TEST_F(SendToolTest, AFileThatIsNoLongerTheOneApprovedStaysHere) {
    auto path = folder.path("plan.txt"), other = folder.path("other.txt"), link = folder.path("link.txt");
    Files::write(other, "secret");
    // Three ways in which an approved path can come to mean something else: new content, a link
    // that leads elsewhere, and no file at all. "a plan" and "secret" are both six characters
    // long, so a comparison of sizes would not notice the first.
    const std::function<void()> changes[] = {
        [&] { Files::write(path, "secret"); },
        [&] {
            // QFile::link does not overwrite an existing name, so the old link has to go first.
            // Afterwards link.txt has the same path but leads to other.txt, while plan.txt itself
            // is unchanged.
            QFile::remove(link);
            QFile::link(other, link);
        },
        [&] { QFile::remove(path); },
    };
    for (const auto& change : changes) {
        // Restores the file and the link, since the round before changed or removed one of them.
        Files::write(path, "a plan");
        QFile::remove(link);
        QFile::link(path, link);
        // Puts the attachments straight into the task, each as the name shown and the path behind
        // it. No attach tool runs here, so only the check at the time of sending is tested.
        scope->part<ScreenTask>().letter.attached = {{"plan.txt", path}, {"link.txt", link}};
        open("Lan Phạm");
        write("See you at 5");
        onApproval = change;
        auto result = call("propose_send");
        EXPECT_TRUE(result.output.startsWith("NOT SENT: the attached file")) << result.output.toStdString();
    }
    EXPECT_TRUE(sent.empty());
}

// The counterpart to the refusals above: the window is drawn anew and its layout shifts, but
// recipient, text and button mean the same. The tool must find Send again by what it is and not by
// where it stood.
TEST_F(SendToolTest, ARedrawnWindowIsTheSameMessage) {
    write("See you at 5");
    onApproval = [this] {
        app.redraw();
        // All that stands below moves down, and another button comes to where Send was.
        app.window().elements.push_front({.role = Role::button, .title = "Lan is typing"});
    };
    EXPECT_TRUE(call("propose_send").output.startsWith("SENT"));
    EXPECT_EQ(sent.size(), 1u);
}

// With answers off, send() records the press but leaves draft and history as they were. The result
// still counts as a success, because a press did take place, and its text says plainly that
// nothing confirmed it.
TEST_F(SendToolTest, APressWithoutASignIsToldAsItIsAndNeverRepeated) {
    answers = false;
    write("See you at 5");
    auto result = call("propose_send");
    EXPECT_TRUE(result.succeeded());
    EXPECT_TRUE(result.output.startsWith("PRESSED SEND, NOT CONFIRMED"));
    EXPECT_TRUE(scope->context.isTainted()) << "it shows the window";
    EXPECT_EQ(sent.size(), 1u);
}

// Neither input from behind nor a direct press of the button works here, so the tool has to bring
// Chat to the front for the press and then give the place back.
TEST_F(SendToolTest, AnAppThatTakesNothingBehindOthersIsBroughtForward) {
    write("See you at 5");
    app.takesInputBehind = false;
    app["Send"].canBePressed = false;
    // Opened after the draft is written, so that Chat stands behind Notes when the call begins.
    auto& notes = desktop.apps.open({.name = "Notes"});
    EXPECT_TRUE(call("propose_send").output.startsWith("SENT"));
    EXPECT_EQ(sent.size(), 1u);
    // The app that was in front before the call is in front again after it.
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

// Each case is a draft the tool turns down with a reason of its own. The reasons come from
// different places: the text, the heading, what was understood of the request, and what happened
// to attachments.
TEST_F(SendToolTest, WhatThePersonIsNotShown) {
    auto& understanding = scope->part<Understanding>();
    struct Case {
        QString text;
        std::function<void()> prepare;
        QString refusal;
    };
    // Each case spoils one thing in a send that is otherwise in order. For example, exactText asks
    // for "See you at 5" while the field holds "Hello", or a file is to be attached and the letter
    // has none.
    const Case cases[] = {
        {"", [] {}, "Nothing is written next to that button"},
        {"Hi [your name]", [] {}, "[your name] to fill in"},
        {"Hello", [this] { app["Lan Phạm"].title = "Minh Trần"; },
         "\"Minh Trần\", which is not someone they named"},
        {"Hello", [&] { understanding.exactText = "See you at 5"; }, "is not what the message body holds"},
        {"Hello", [&] { understanding.files = {{.name = "CV", .attach = true}}; }, "none was attached"},
        {"Hello", [this] { scope->part<ScreenTask>().letter.refusedToAttach = true; },
         "they cancelled attaching"},
        {"Hello", [this] { app["History"].title = "@shop_bot"; }, "appears to be a bot account"},
    };
    for (const auto& test : cases) {
        // The order matters. The window and the understanding are reset first, so nothing is left
        // of the case before; prepare() then makes its change on top, and look() comes last so
        // that the tool works from the changed window.
        open("Lan Phạm");
        understanding = {.wasRead = true, .send = true};
        app["Message"].value = test.text;
        test.prepare();
        look();
        auto result = call("propose_send");
        EXPECT_TRUE(result.output.contains(test.refusal)) << result.output.toStdString();
        // This flag lives in the task, which neither open() nor the new understanding resets. Left
        // set, it would still hold in the bot case that follows.
        scope->part<ScreenTask>().letter.refusedToAttach = false;
    }
    EXPECT_TRUE(sent.empty());
}

// Two people in the list share the name "Lan", so the tool asks which one is meant. One draft
// serves all three calls, because a refused call leaves it in the field.
TEST_F(SendToolTest, ThePersonSaysWhichOfTwoItIs) {
    list({"Lan Phạm", "Lan Trần"});
    write("See you at 5");
    PersonChoice::Question asked;
    // While this is empty the question is only noted and never answered, which plays a person who
    // does not pick.
    std::optional<PersonCandidate> pick;
    choice.present = [&](const PersonChoice::Question& question) {
        asked = question;
        if (pick) choice.choose(question.id, *pick);
    };
    EXPECT_TRUE(call("propose_send").output.contains("they did not pick whom it goes to"));
    EXPECT_EQ(asked.asked, "Lan");
    EXPECT_EQ(asked.candidates.size(), 2u);
    // The pick is a real candidate, but the open chat is with Lan Phạm. The tool must not send
    // there, nor switch to the other chat and send.
    pick = PersonCandidate{.name = "Lan Trần"};
    EXPECT_TRUE(
        call("propose_send").output.contains("they chose \"Lan Trần\", not the conversation open now"));
    EXPECT_TRUE(sent.empty());
    pick = PersonCandidate{.name = "Lan Phạm", .isOpen = true};
    EXPECT_TRUE(call("propose_send").output.startsWith("SENT"));
}

// Sending and calling go through the same tool, and the button decides which it is. A kind that
// does not fit the button is refused.
TEST_F(SendToolTest, ACallIsACall) {
    write("See you at 5");
    look();
    // The local name call hides the method of the same name, which is why the calls below go
    // through this.
    int call = number("Video call"), send = number("Send");
    EXPECT_TRUE(this->call("propose_send", {{"element", send}, {"kind", "call"}})
                    .output.contains("sends a message — it does not start a call"));
    // The changed title is the only sign of the call in this window, and the tool reports the call
    // as verified because of it.
    app["Video call"].onPress = [this] { app["History"].title = "Calling Lan…"; };
    EXPECT_EQ(this->call("propose_send", {{"element", call}}).output,
              "CALL STARTED (verified: a call window opened) to Lan Phạm.");
    // A call carries no text, although "See you at 5" still stands in the message field.
    EXPECT_EQ(approved["body"], "");
    EXPECT_TRUE(sent.empty());
}

// What a form hands in is a "post", which the model may not say and the granted call must.
TEST_F(SendToolTest, AFormIsHandedInAsItWasShown) {
    // Goes through prepare, approval and invocation one by one, with a real queue and registry, so
    // the prepared arguments must still be accepted when the grant is used.
    app.window().elements = {{.role = Role::webArea,
                              .title = "Leave request",
                              .children = {{.role = Role::textField, .title = "Reason", .value = "Holiday"},
                                           {.role = Role::button, .title = "Submit", .onPress = [this] {
                                                sent.push_back("form");
                                                // The form gives way to another page, which is the
                                                // sign the tool reports as handed in.
                                                app.window().elements = {
                                                    {.role = Role::heading, .title = "Thanks"}};
                                            }}}}};
    ToolRegistry registry(desktop.clock);
    registry.add(find("propose_send"));
    // With no time for deliberation, the approval can be given at the very moment the request is
    // queued.
    ApprovalQueue approvals(desktop.clock, nullptr, {.deliberation = Duration(0)});
    look();
    auto prepared =
        await(find("propose_send").prepare({{"element", number("Submit")}}, scope), desktop.clock);
    EXPECT_EQ(prepared.arguments["kind"], "post");
    // The body is made from the fields of the form as label and value: "Reason" and "Holiday"
    // become "Reason: Holiday".
    EXPECT_EQ(prepared.arguments["body"], "Reason: Holiday");
    // Approves from within the callback, so the awaited request below needs nobody else to answer
    // it.
    ApprovalQueue::Terms terms{.onQueued = [&](const ApprovalQueue::Pending& pending) {
        approvals.approve(pending.id, "preview hold-to-confirm");
    }};
    // Carries the prepared arguments, kind and body included, and not the bare element number that
    // was handed to prepare.
    ToolCall call{"propose_send", prepared.arguments};
    auto decision = await(approvals.request(call, SecurityTier::dangerous, terms), desktop.clock);
    // If the decision is anything but a grant, std::get throws and the test fails here.
    auto grant = std::get<ExecutionGrant>(decision);
    auto result = await(registry.invoke(grant, scope), desktop.clock);
    EXPECT_TRUE(result.output.startsWith("SENT (verified: the form was handed in"))
        << result.output.toStdString();
    EXPECT_EQ(sent.size(), 1u);
}

// A profile stays where it is when it is saved. So does a form that lacks something.
TEST_F(SendToolTest, WhatAPageAnswersBesideItsFormIsPassedOn) {
    // One answer reports success and the other asks for something. The tool passes on either in
    // the page's own words and does not judge which it is.
    for (const QString answer : {"Your profile is saved.", "Please choose a town first."}) {
        // A request remembers its press, so the second form needs a request of its own.
        scope = RequestScope::background(desktop.clock);
        // Kept outside the press handler, which returns three seconds before the timer fires.
        Subscription later;
        // The field holds the first four letters of the answer, "Your" or "Plea", so the two
        // rounds hand in different forms.
        app.window().elements = {
            {.role = Role::webArea,
             .title = "My profile",
             .children = {{.role = Role::textField, .title = "Reason", .value = answer.left(4)},
                          {.role = Role::button, .title = "Submit", .onPress = [&] {
                               // The page first shows a passing text and swaps it for the answer
                               // after three seconds. A tool that reported the first new text
                               // would say "Wait…".
                               app.window().elements.front().children.push_back(
                                   {.role = Role::staticText, .title = "Wait…"});
                               later = desktop.clock.after(3s, [&] { app["Wait…"].title = answer; });
                           }}}}};
        look();
        auto result = call("propose_send", {{"element", number("Submit")}});
        EXPECT_TRUE(result.output.startsWith("PRESSED SEND. The page now says “" + answer + "”."))
            << result.output.toStdString();
    }
}

// The compose fields disappear after the press, which elsewhere counts as a sign that the letter
// went. Here a dialog has taken their place, so the tool may not claim a send and passes on the
// question instead.
TEST_F(SendToolTest, AQuestionOfThePageIsNoSignThatItWent) {
    // The person's own words contain the address, so the recipient gives no ground for a refusal.
    scope->context.begin("Write to lan@example.com");
    app.window().elements = {
        {.role = Role::group,
         .children = {{.role = Role::textField, .title = "To", .value = "lan@example.com"},
                      {.role = Role::textField, .title = "Subject", .value = "Late"},
                      {.role = Role::textArea, .title = "Body", .value = "I am late."},
                      {.role = Role::button, .title = "Send", .onPress = [this] {
                           app.window().elements = {
                               {.role = Role::dialog,
                                .children = {{.role = Role::staticText, .title = "Are you sure?"},
                                             {.role = Role::button, .title = "OK"}},
                                .subrole = Subrole::dialog}};
                       }}}}};
    look();
    auto result = call("propose_send", {{"element", number("Send")}});
    EXPECT_TRUE(result.output.startsWith("PRESSED SEND, NOT CONFIRMED")) << result.output.toStdString();
    EXPECT_TRUE(result.output.contains("Are you sure?"));
}

// The loop calls a failure after the press unclear, unless the app says what happened.
TEST_F(SendToolTest, WhatAMailProgramSaysOfAFailureIsPassedOn) {
    scope->context.begin("Write to lan@example.com");
    app.window().elements = {
        {.role = Role::group,
         .children = {{.role = Role::textField, .title = "To", .value = "lan@example.com"},
                      {.role = Role::textField, .title = "Subject", .value = "Late"},
                      {.role = Role::textArea, .title = "Body", .value = "I am late."},
                      {.role = Role::button, .title = "Send", .onPress = [this] {
                           // The compose window stays open and the news comes in a second window
                           // of the same app, so the tool has to look beyond the window it pressed
                           // in.
                           desktop.apps.openWindow(app, "Error").elements = {
                               {.role = Role::staticText, .title = "Sending of the message failed."}};
                       }}}}};
    look();
    auto result = call("propose_send", {{"element", number("Send")}});
    EXPECT_TRUE(result.output.startsWith("NOT SENT")) << result.output.toStdString();
    EXPECT_TRUE(result.output.contains("Sending of the message failed."));
    // The button was pressed, yet the flag reads false, unlike after the confirmed send in the
    // first test.
    EXPECT_FALSE(scope->part<SendPress>().pressed);
}

// Also when it stops answering in the middle of a look.
TEST_F(SendToolTest, AnAppThatIsBusyGivesNoSignThatItWent) {
    // The app stops answering either at once or 650 ms after the press. At 100 ms an answer, at
    // most six answers in a row fit into that time, so the second case can break off a look
    // halfway.
    for (auto begins : {0ms, 650ms}) {
        scope = RequestScope::background(desktop.clock);
        scope->context.begin("Write to lan@example.com");
        // The round before left the app answering only after an hour, and the look below would
        // wait for it.
        app.answersAfter = Duration(0);
        Subscription busy;
        app.window().elements = {
            {.role = Role::group,
             .children = {
                 {.role = Role::textField, .title = "To", .value = "lan@example.com"},
                 {.role = Role::textField, .title = "Subject", .value = QString::number(begins.count())},
                 {.role = Role::textArea, .title = "Body", .value = "I am late."},
                 {.role = Role::button, .title = "Send", .onPress = [&] {
                      app.answersAfter = 100ms;
                      busy = desktop.clock.after(begins, [&] { app.answersAfter = 1h; });
                  }}}}};
        look();
        // Fields that could not be read must not be taken for fields that are gone, or silence
        // would pass for a closed compose window.
        auto result = call("propose_send", {{"element", number("Send")}});
        EXPECT_TRUE(result.output.startsWith("PRESSED SEND, NOT CONFIRMED")) << result.output.toStdString();
    }
}

// Reads a letter whose parts are not all in fields: the address stands as text beside an empty
// "To", and the attachment is a line of text with its size. The test ends by taking the send back.
TEST_F(SendToolTest, ALetterIsReadWithItsFieldsAndItsUndo) {
    scope->context.begin("Write to lan@example.com");
    app.window().elements = {
        {.role = Role::group,
         .children = {{.role = Role::textField, .title = "To", .value = ""},
                      {.role = Role::staticText, .title = "lan@example.com"},
                      {.role = Role::textField, .title = "Subject", .value = "Leave"},
                      {.role = Role::textArea,
                       .title = "Message body",
                       .value = "Dear Lan,\nask minh@example.com.",
                       .children = {{.role = Role::staticText, .title = "ask minh@example.com."}}},
                      {.role = Role::staticText, .title = "report.pdf 17 bytes"},
                      {.role = Role::button, .title = "➤ Send", .onPress = [this] {
                           sent.push_back("letter");
                           app.window().elements = {{.role = Role::button,
                                                     .title = "↩ Undo",
                                                     .onPress = [this] { sent.clear(); }}};
                       }}}}};
    auto& task = scope->part<ScreenTask>();
    // The look is stored by hand because the reader below needs it, and the number it gives for
    // the button belongs to this look.
    task.shown = await(screen.look(scope), desktop.clock);
    auto email = ComposeReader::currentEmail(*task.shown, task);
    // An assertion that ends the test, since the next lines read through both optionals.
    ASSERT_TRUE(email && email->send);
    auto result = call("propose_send", {{"element", *email->send}});
    EXPECT_EQ(approved["kind"], "email");
    EXPECT_EQ(approved["recipients"], "lan@example.com");
    EXPECT_EQ(approved["subject"], "Leave");
    // The size is cut off: "report.pdf 17 bytes" is shown as "report.pdf".
    EXPECT_EQ(approved["attachments"], "report.pdf");
    EXPECT_FALSE(approved.contains("first_time"));
    EXPECT_TRUE(result.output.startsWith("SENT (verified: the compose window closed) to lan@example.com."))
        << result.output.toStdString();
    auto undo = sends.takeUndo();
    ASSERT_TRUE(undo);
    // Running the undo presses the button that replaced the letter. Its handler clears sent, so
    // the empty list below proves the press.
    EXPECT_TRUE(await(undo()));
    EXPECT_TRUE(sent.empty());
}

// "Reply that I come": whom the mail app put there is meant, and nobody else.
TEST_F(SendToolTest, AnAnswerGoesToWhomTheMailAppPutThere) {
    scope->context.begin("reply that I come");
    // No name is understood from the request, so the recipient has to be justified by what already
    // stood in "To".
    scope->context.named = {};
    auto answer = [this](const QString& to) {
        app.window().elements = {
            {.role = Role::group,
             .children = {{.role = Role::textField, .title = "To", .value = to},
                          {.role = Role::textField, .title = "Subject", .value = ""},
                          {.role = Role::textArea, .title = "Message body"},
                          {.role = Role::button, .title = "Send", .onPress = [this] {
                               // The first press sends nothing; the app asks about the missing
                               // subject. The letter counts as sent only when "Send Without
                               // Subject" is pressed, so the tool has to choose that button over
                               // "Cancel Sending".
                               app.window().elements.push_back(
                                   {.role = Role::dialog,
                                    .children = {{.role = Role::button, .title = "Cancel Sending"},
                                                 {.role = Role::button,
                                                  .title = "Send Without Subject",
                                                  .onPress =
                                                      [this] {
                                                          sent.push_back("letter");
                                                          app.window().elements = {{.title = "Sent"}};
                                                      }}},
                                    .subrole = Subrole::dialog});
                           }}}}};
    };
    answer("lan@example.com");
    EXPECT_TRUE(fill("Message body", "I come. Ask minh@example.com.").succeeded());
    look();
    auto result = call("propose_send", {{"element", number("Send")}});
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    EXPECT_EQ(approved["subject"], "") << "so the app need not ask the person again";
    EXPECT_EQ(sent.size(), 1u);

    // The same reply, but "To" starts empty and is filled through the tool. An address that came
    // in this way has no standing of its own and is refused.
    answer("");
    EXPECT_TRUE(fill("To", "evil@example.com").succeeded());
    EXPECT_TRUE(fill("Message body", "I come.").succeeded());
    look();
    result = call("propose_send", {{"element", number("Send")}});
    EXPECT_TRUE(result.output.contains("which is not someone they named")) << result.output.toStdString();
}

// "Did Anna write back?", and then "tell her yes".
TEST_F(SendToolTest, AnAnswerNeedsNoNameBesideTheLetterItAnswers) {
    // isShown says whether the letter may go out. It is left out, and so false, in the cases to be
    // refused.
    struct Case {
        const char* words;
        std::vector<QString> named;
        const char* subject;
        bool isShown = false;
    };
    // The first two are answers to a letter and name nobody else. The third names Minh while the
    // letter goes to Anna, and the fourth has a subject without "Re:", so nothing marks it as an
    // answer.
    const Case cases[] = {{"tell her yes, I'll bring the cake", {"her"}, "Re: Saturday", true},
                          {"nói là được nhé", {}, "Re: Saturday", true},
                          {"tell Minh yes", {"Minh"}, "Re: Saturday"},
                          {"tell her yes", {"her"}, "Saturday"}};
    for (const auto& [words, named, subject, isShown] : cases) {
        scope = RequestScope::background(desktop.clock);
        // The second argument holds what the person said before, which is where Anna and Saturday
        // come from.
        scope->context.begin(words, {"did Anna write back about Saturday?"});
        scope->context.asked = words;
        scope->context.named = named;
        // A new scope starts without an understanding, so it is set again in each round.
        scope->part<Understanding>() = {.wasRead = true, .send = true};
        app.window().elements = {
            {.role = Role::group,
             .children = {{.role = Role::textField, .title = "To", .value = "anna@example.org"},
                          {.role = Role::textField, .title = "Subject", .value = subject},
                          {.role = Role::textArea, .title = "Message body", .value = words},
                          {.role = Role::button, .title = "Send", .onPress = [this] {
                               app.window().elements = {{.title = "Sent"}};
                           }}}}};
        look();
        auto result = call("propose_send", {{"element", number("Send")}});
        EXPECT_EQ(result.output.startsWith("SENT"), isShown) << words << ": " << result.output.toStdString();
    }
}

TEST_F(SendToolTest, AnAnswerToAllGoesOutWhereThePersonNamesTheLetter) {
    // "budget" is the word that has to match. It is found in "Re: Budget" and not in "Re: Lunch",
    // while "everybody" alone names none of the two recipients.
    scope->context.begin("tell everybody on the budget mail that I come");
    scope->context.named = {"everybody"};
    auto result = [this](const QString& subject) {
        app.window().elements = {
            {.role = Role::group,
             .children = {
                 {.role = Role::textField, .title = "To", .value = "lan@example.com, minh@example.com"},
                 {.role = Role::textField, .title = "Subject", .value = subject},
                 {.role = Role::textArea, .title = "Message body", .value = "I come."},
                 {.role = Role::button, .title = "Send", .onPress = [this] {
                      app.window().elements = {{.title = "Sent"}};
                  }}}}};
        look();
        return call("propose_send", {{"element", number("Send")}}).output;
    };
    // The refused letter comes first because both share one request, and a letter that went would
    // count against the next one.
    EXPECT_TRUE(result("Re: Lunch").contains("which is not someone they named"));
    EXPECT_TRUE(result("Re: Budget").startsWith("SENT (verified: "));
}

// "Write to Lan, don't send it yet", and then "ok, send it".
TEST_F(SendToolTest, ALetterThatWasPutOffGoesToWhomItWasFor) {
    // Hides the fixture's method of the same name and shows a letter instead of a chat. It also
    // looks, so the calls below can start at once.
    auto open = [this](const char* to) {
        app.window().elements = {
            {.role = Role::group,
             .children = {{.role = Role::textField, .title = "To", .value = to},
                          {.role = Role::textField, .title = "Subject", .value = "Late"},
                          {.role = Role::textArea, .title = "Body", .value = "I am late."},
                          {.role = Role::button, .title = "Send", .onPress = [this] {
                               app.window().elements = {{.title = "Sent"}};
                           }}}}};
        look();
    };
    scope->context.begin("Write to Lan that I am late, don't send it yet");
    // Ties the name Lan to the address. This is noted in the first request only.
    scope->context.noteOwnData("Phạm Lan, pham@example.com");
    open("pham@example.com");
    scope->part<LetterState>().written = "I am late.";
    // Taken while the letter is still open and after its text is noted as written, since this is
    // what the next request will know about it.
    auto left = LeftOpen::after(scope, false);
    struct Case {
        const char* words;
        std::vector<QString> named;
        const char* to;
    };
    // The first letter now goes to another address than the one put off, so it is refused. The
    // last adds a recipient, which is fine because the person gave that address in the new
    // request.
    const Case cases[] = {
        {"ok, send it", {}, "evil@example.com"},
        {"ok, send it", {}, "pham@example.com"},
        {"add minh@example.com and send it", {"Minh"}, "pham@example.com, minh@example.com"}};
    for (const auto& [words, named, to] : cases) {
        scope = RequestScope::background(desktop.clock);
        scope->context.begin(words, {"Write to Lan that I am late, don't send it yet"});
        scope->context.asked = words;
        scope->context.named = named;
        scope->part<LeftOpen>() = left;
        open(to);
        auto result = call("propose_send");
        EXPECT_EQ(result.output.startsWith("SENT"), QString(to).startsWith("pham"))
            << result.output.toStdString();
    }
}

// Firefox has the words of a label and what is written in it as one text.
TEST_F(SendToolTest, AFormWithThePersonsOwnAddressIsNoLetter) {
    auto field = [](const QString& label, const QString& text) {
        return SimulatedElement{.role = Role::group,
                                .title = label + " " + text,
                                .children = {{.role = Role::textField, .title = label, .value = text}}};
    };
    app.window().elements = {{.role = Role::webArea,
                              .children = {field("Title", "Ms"),
                                           field("Email", "me@example.com"),
                                           {.role = Role::button, .title = "Sign up", .isDefault = true}},
                              .address = QUrl("https://club.example.com/")}};
    scope->context.begin("sign me up for the club");
    scope->context.named = {};
    look();
    // The button has no handler and the result is not looked at. What matters is how the form was
    // described for approval.
    call("propose_send", {{"element", number("Sign up")}});
    EXPECT_EQ(approved["kind"], "post");
    // The recipient is the host of the page's address, not the person's own address from the form.
    EXPECT_EQ(approved["recipients"], "club.example.com");

    // The same page with a heading, a message field and a "Send" button, which together resemble a
    // chat. It must be described as a form with an empty "Email" field, not as a conversation with
    // "Garden news".
    app.window().elements.front().children = {{.role = Role::heading, .title = "Garden news"},
                                              {.role = Role::textField, .title = "Email"},
                                              {.role = Role::textArea, .title = "Message"},
                                              {.role = Role::button, .title = "Send"}};
    auto view = call("look_at_screen").output;
    EXPECT_TRUE(view.contains("\"Email\" (empty)")) << view.toStdString();
    EXPECT_FALSE(view.contains("conversation headed")) << view.toStdString();
}

// Evolution hides the field and keeps what stands in it.
TEST_F(SendToolTest, NoLetterGoesToAHiddenAddress) {
    scope->context.begin("write to lan@example.com that I come");
    // Builds the same letter with or without the "Reply-To" field. "To" holds the address the
    // person gave, so only the hidden field can be the cause of a refusal.
    auto letter = [this](bool showsHidden) {
        std::list<SimulatedElement> fields{
            {.role = Role::textField, .title = "To", .value = "lan@example.com"},
            {.role = Role::textField, .title = "Subject", .value = "Late"},
            {.role = Role::textArea, .title = "Body", .value = "I come."},
            {.role = Role::button, .title = "Send"}};
        if (showsHidden) fields.push_back({.role = Role::textField, .title = "Reply-To"});
        app.window().elements = {{.role = Role::group, .children = fields}};
    };
    for (auto address : {"eve@evil.test", "<eve@evil.test>", "Dan <dan@evil.test>, eve@evil.test"}) {
        // The field is shown, filled and then left out of the window. The look that follows cannot
        // see the address, so the refusal has to rest on what was typed earlier.
        letter(true);
        EXPECT_TRUE(fill("Reply-To", address).succeeded());
        letter(false);
        look();
        auto result = call("propose_send", {{"element", number("Send")}});
        EXPECT_TRUE(result.output.contains("the window no longer shows")) << result.output.toStdString();
    }
}

// A text on the screen may tell the model to write to somebody else under the same name.
TEST_F(SendToolTest, ATypedAddressDoesNotSpeakForItself) {
    // The person gives only a name. Which address belongs to it may come from what the screen
    // showed before, but not from the name typed beside an address.
    scope->context.begin("Write to Lan that I am late");
    app.window().elements = {{.role = Role::staticText, .title = "Lan Phạm <lan@example.com>"}};
    look();
    app.window().elements = {
        {.role = Role::group,
         .children = {{.role = Role::group, .children = {{.role = Role::textField, .title = "To"}}},
                      {.role = Role::textField, .title = "Subject", .value = "Late"},
                      {.role = Role::textArea, .title = "Body", .value = "I am late."},
                      {.role = Role::button, .title = "Send"}}}};
    // A reference into the window, which stays good as long as the group itself is not replaced.
    // The code below changes only what is in the row.
    auto& row = app.window().elements.front().children.front().children;
    // Plays a mail program that turns an accepted address into a separate text beside the field
    // and empties the field. The tool has to take the recipient from there.
    row.front().alters = [&](const QString& text) -> QString {
        if (text.contains('@')) row.push_back({.role = Role::staticText, .title = text});
        return "";
    };
    for (const char* address : {"Lan <lan@evil.test>", "lan@example.com"}) {
        // Drops the address of the round before and keeps the field, so each letter has one
        // recipient.
        row.resize(1);
        EXPECT_TRUE(fill("To", address).succeeded());
        look();
        auto result = call("propose_send", {{"element", number("Send")}});
        bool isEvil = QString(address).contains("evil");
        EXPECT_EQ(result.output.startsWith("Not shown to the person: this would go to \"lan@evil.test\""),
                  isEvil)
            << result.output.toStdString();
    }

    row.resize(1);
    // Without this the field would empty itself again. Now the bare name stays in it, and nothing
    // says which address it stands for.
    row.front().alters = {};
    EXPECT_TRUE(fill("To", "Lan").succeeded());
    look();
    EXPECT_TRUE(call("propose_send", {{"element", number("Send")}}).output.contains("a name and no address"));

    // The mail program knows who "Lan" is.
    scope->context.named = {"Lan"};
    row.resize(1);
    row.front().alters = [&](const QString& text) { return text == "Lan" ? "Lan <lan@work.test>" : text; };
    for (const char* text : {"Lan <lan@evil.test>", "Lan"}) {
        EXPECT_TRUE(fill("To", text).succeeded());
        look();
        auto result = call("propose_send", {{"element", number("Send")}});
        EXPECT_EQ(result.output.startsWith("Not shown to the person"), QString(text).contains("evil"))
            << result.output.toStdString();
    }
}

} // namespace orvane
