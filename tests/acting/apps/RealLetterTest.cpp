// Letters in a real mail program, from the model's calls to what arrives on the other side: exactly what the person approved,
// once, or nothing.
#include "acting/apps/RealMail.h"
#include "base/Text.h"
#include "screen/ComposeReader.h"

namespace orvane {

// Writes letters in Thunderbird through the tools and compares what the person was shown with what
// the mail server received. The plain tests fill in a draft and send it through send(), with an
// onPreview that denies, confirms, or changes something between the preview and the approval. The
// tests of written letters queue the model's answers first, let write_email put them into a draft
// and then call propose_send. Since reading the server's letters also takes them away, each
// letter() covers only what came since the last one.
class RealLetterTest : public RealMailTest {
protected:
    void compose(const QString& more) {
        // `more` is joined straight onto the recipient, so it is either empty or starts with a
        // comma, as in ",attachment='...'".
        thunderbird({"-compose", "to='lan@example.com'" + more});
        ASSERT_TRUE(comes("Send")) << seen.toStdString();
        fill("Subject", Role::textField, "Báo cáo tháng 3");
        fill("Message body", {}, "Chào chị Lan,\n\nEm gửi báo cáo.\n\nMinh");
    }
};

TEST_F(RealLetterTest, GoesOutAsApprovedAndOnce) {
    Files::write(folder.path("report.txt"), "Not yet.\n");
    ask("Send lan@example.com the report");
    compose(",attachment='" + folder.path("report.txt") + "'");
    // A refusal leaves the draft open, and the attempts below go on with the same window.
    onPreview = [this](const ApprovalQueue::Pending& pending) { approvals.deny(pending.id, "no"); };
    EXPECT_EQ(send("Send").output, "The user declined this.");

    onPreview = [this](const ApprovalQueue::Pending& pending) {
        scope->part<WorkingApp>().app.reset();
        // The change comes after the preview was made and before the approval, so the approved
        // subject and the one in the draft differ.
        fill("Subject", Role::textField, "Something else");
        hold(pending);
    };
    EXPECT_TRUE(send("Send").output.startsWith("NOT SENT: the draft changed after the person approved it."));

    // Thunderbird reads it only when it sends.
    fill("Subject", Role::textField, "Báo cáo tháng 3");
    onPreview = [this](const ApprovalQueue::Pending& pending) {
        // The text goes from "Not yet." to "All is well." while the preview is open, though the
        // name stays the same.
        Files::write(folder.path("report.txt"), "All is well.\n");
        hold(pending);
    };
    EXPECT_TRUE(send("Send").output.startsWith("NOT SENT: the attached file \"report.txt\" changed"));
    // None of the three attempts above may have let a letter out, not even a late one, hence the
    // wait.
    EXPECT_TRUE(letters(2s).empty());

    onPreview = [this](const ApprovalQueue::Pending& pending) {
        EXPECT_EQ(pending.call.arguments["attachments"], "report.txt");
        EXPECT_EQ(pending.call.arguments["from"], "Trần Minh <minh@example.com>");
        hold(pending);
    };
    auto result = send("Send");
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    auto letter = this->letter();
    EXPECT_EQ(letter["to"], (JsonArray{"lan@example.com"}));
    EXPECT_EQ(letter["subject"], "Báo cáo tháng 3");
    EXPECT_EQ(letter["text"], "Chào chị Lan,\n\nEm gửi báo cáo.\n\nMinh");
    // The content is that of the file at the last preview, not the one the draft was opened with.
    EXPECT_EQ(letter["files"], (JsonObject{{"report.txt", "All is well.\n"}}));
    // letter() has already taken the one that came, so anything found here would be a second
    // sending.
    EXPECT_TRUE(letters(2s).empty());
}

// This and the next one finish at once with nothing, so the letters rest on the scripted answers
// and on what the tests set up.
static Task<std::vector<QString>> noProfile() { co_return std::vector<QString>(); }
static Task<std::optional<Understanding::Material>> readNothing() { co_return std::nullopt; }

// With the tool that writes letters, and what its model says.
class WrittenLetterTest : public RealMailTest {
protected:
    void SetUp() override {
        RealMailTest::SetUp();
        // A skip in the base's SetUp returns only from that method, so it has to be asked for
        // here.
        if (IsSkipped()) return;
        // This name ends up below "Best regards" in the letters; the model's answers carry no
        // signature.
        settings.set("orvane.letter.name", "Trần Minh");
        // The writing tool gets the attaching as a function. attach_file itself is not registered
        // here, so the model could not call it by name.
        registry.add(desk.writeEmail(attachFile().run));
    }

    // The model and the language stand before the desk because it is built from them.
    ScriptedProvider model{clock};
    LanguageMode language{settings, notifications};
    Letters desk{{.clock = clock,
                  .settings = settings,
                  .language = language,
                  .screen = screen,
                  .writer = writer,
                  .provider = model,
                  .profile = noProfile,
                  .read = [](QString, std::stop_token) { return readNothing(); }}};
};

TEST_F(WrittenLetterTest, HasAnEmailOfItsOwnAndTheFileThatWasNamedWithIt) {
    thunderbird({"-mail"});
    ASSERT_TRUE(comes("New Message")) << seen.toStdString();
    Files::write(folders.documents + "/Plan.txt", "All is well.\n");
    ask("write an email to lan@example.com that I want Friday off, with my plan attached, and one to "
        "minh@example.com that I am late");
    // Set by hand, as if the request had already been read: one file is to go along, and "plan"
    // has to lead to Plan.txt in the documents folder.
    scope->part<Understanding>() = {.wasRead = true,
                                    .writesForPerson = true,
                                    .files = {{.name = "plan", .attach = true}},
                                    .needs = std::set{Need::letter}};
    // The answers are used in the order they are added, so they have to match the loop below: Minh
    // first, then Lan.
    model.add({.text = "Subject: Late\n\nDear Minh,\n\nI am late."});
    model.add({.text = "Subject: Friday off\n\nDear Lan,\n\nI ask for Friday off."});
    for (const char* to : {"Minh", "Lan"}) {
        auto result = call("write_email", {{"about", "what I said"}, {"to", to}});
        EXPECT_TRUE(result.output.startsWith("WROTE the recipient and the subject and the message"))
            << result.output.toStdString();
    }
    // No button is named. Lan's draft was written last and goes first, and the file must be with
    // it and not with Minh's.
    auto result = call("propose_send");
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    EXPECT_EQ(shown["recipients"], "lan@example.com");
    auto letter = this->letter();
    EXPECT_EQ(letter["to"], (JsonArray{"lan@example.com"}));
    EXPECT_EQ(letter["subject"], "Friday off");
    EXPECT_EQ(letter["text"], "Dear Lan,\n\nI ask for Friday off.\n\nBest regards,\nTrần Minh");
    EXPECT_EQ(letter["files"], (JsonObject{{"Plan.txt", "All is well.\n"}}));

    // Waits until the remaining draft can be read, once the window of the letter that was sent has
    // made way.
    ASSERT_TRUE(comes("Send"));
    EXPECT_TRUE(call("propose_send").output.startsWith("SENT (verified: "));
    EXPECT_EQ(shown["recipients"], "minh@example.com");
    letter = this->letter();
    EXPECT_EQ(letter["names"], JsonArray()) << "no comma became his name";
    EXPECT_EQ(letter["subject"], "Late");
    EXPECT_EQ(letter["files"], JsonObject());
}

TEST_F(WrittenLetterTest, AnswersAboveTheLetterThatIsAnswered) {
    Files::write(folder.path("lan.eml"),
                 "From: Lan <lan@example.com>\r\nReply-To: office@example.com\r\nTo: minh@example.com\r\n"
                 "Subject: Report\r\n"
                 "Date: Thu, 31 Dec 2026 10:00:00 +0000\r\nMessage-ID: <1@example.com>\r\n\r\n"
                 "Dear Minh,\r\n\r\nCan you send me the report for March by Friday?\r\n");
    thunderbird({folder.path("lan.eml")});
    ask("reply to Lan that the report comes on Thursday");
    ASSERT_TRUE(comes("Reply")) << seen.toStdString();
    // The index comes from the last look that comes() took, with no look in between.
    call("click", {{"element", find("Reply")->index}});
    ASSERT_TRUE(comes("Message body")) << seen.toStdString();

    model.add({.text = "Subject: The report\n\nDear Lan,\n\nIt comes on Thursday."});
    auto result = call("write_email", {{"about", "the report comes on Thursday"}, {"to", "Lan"}});
    // Only the message is written, since the app has filled in the recipient and the subject. The
    // model's "The report" is dropped, and the letter leaves as "Re: Report".
    EXPECT_TRUE(result.output.startsWith("WROTE the message into")) << result.output.toStdString();
    // The model must have been given the letter that is being answered.
    EXPECT_TRUE(model.requests().front().messages.back().content.contains("by Friday?"));
    result = call("propose_send");
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    auto letter = this->letter();
    // The answer follows Reply-To and not the address that Lan wrote from.
    EXPECT_EQ(letter["to"], JsonArray{"office@example.com"});
    EXPECT_EQ(letter["subject"], "Re: Report");
    auto text = letter["text"].stringValue().value_or("");
    EXPECT_TRUE(text.startsWith("Dear Lan,\n\nIt comes on Thursday.\n\nBest regards,\nTrần Minh\n\nOn "))
        << text.toStdString();
    EXPECT_TRUE(text.contains("> Can you send me the report for March by Friday?")) << text.toStdString();
}

// What the person writes to others meanwhile is theirs.
TEST_F(WrittenLetterTest, TenInARowChangeNoDraftOfThePerson) {
    const char* const drafts[] = {
        "to='lan@example.com',subject='Lunch',body='Dear Lan, shall we'",
        "to='lan@example.com',subject='Trip'",
        "to='an@example.com',subject='',body='Something private'",
    };
    auto isDraft = [](const Window& window) { return window.title.startsWith("Write: "); };
    for (int i = 0; i < int(std::size(drafts)); ++i) {
        thunderbird({"-compose", drafts[i]});
        // Each draft must have its window before the next is opened: the count has to reach 1,
        // then 2, then 3.
        ASSERT_TRUE(
            runUntil([&] { return std::ranges::count_if(computer.windows.all(), isDraft) == i + 1; }, 60s));
        ASSERT_TRUE(comes("Send")) << seen.toStdString();
    }
    // Thunderbird tells nothing of a window that is covered.
    auto read = [&](const Window& window) {
        computer.windows.activate(window.id);
        QString text;
        runUntil([&] {
            // The window in front may still be the one before, so a look counts only when its
            // title is that of the window asked for. If none fits in time, the text stays empty
            // and the comparison fails.
            auto look = await(screen.read(await(screen.windows(scope)).front(), scope));
            auto areas = look && look->windowTitle == window.title
                             ? ComposeReader::areas(*look)
                             : std::vector<ComposeReader::ComposeArea>();
            if (areas.empty() || !areas.front().send) return false;
            auto draft = ComposeReader::draft(*areas.front().send, *look, SendKind::email, {});
            text = Text::joined(draft.recipients, ", ") + " / " + draft.subject.value_or("") + " / "
                   + draft.body;
            return true;
        });
        return text;
    };
    auto written = [&] {
        // A set, because the order of the windows changes as they are brought to the front. It can
        // tell the drafts apart since their texts differ.
        std::set<QString> texts;
        for (const auto& window : computer.windows.all()) {
            if (isDraft(window)) texts.insert(read(window));
        }
        return texts;
    };
    const std::set<QString> before{"lan@example.com / Lunch / Dear Lan, shall we",
                                   "lan@example.com / Trip / ", "an@example.com /  / Something private"};
    // Read once before anything is written, so a draft that opened wrongly is not blamed on the
    // tool.
    ASSERT_EQ(written(), before);
    for (int i = 1; i <= 10; ++i) {
        auto day = QString::number(i) + " March";
        // A new request for each round, with its own day in the subject and the text: a letter
        // left from the round before would show "1 March" where "2 March" is expected.
        ask("write an email to minh@example.com that I am away on " + day + ", and send it");
        model.add({.text = "Subject: " + day + "\n\nDear Minh,\n\nI am away on " + day + "."});
        auto result = call("write_email", {{"about", "away on " + day}, {"to", "minh@example.com"}});
        EXPECT_TRUE(result.output.startsWith("WROTE the recipient and the subject and the message"))
            << result.output.toStdString();
        result = call("propose_send");
        EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
        auto letter = this->letter();
        EXPECT_EQ(letter["to"], (JsonArray{"minh@example.com"}));
        EXPECT_EQ(letter["subject"], day);
    }
    // All three drafts are read again from the screen, after ten letters were written and sent
    // beside them.
    EXPECT_EQ(written(), before);
}

// Its Reply button says to whom, and the app asks again where there is no subject.
TEST_F(RealLetterTest, AnAnswerWithoutASubjectGoesToWhomTheAppPutThere) {
    Files::write(
        folder.path("lan.eml"),
        "From: Lan <lan@example.com>\r\nTo: minh@example.com\r\nSubject: Lunch\r\n"
        "Date: Thu, 31 Dec 2026 10:00:00 +0000\r\nMessage-ID: <1@example.com>\r\n\r\nDo you come?\r\n");
    thunderbird({folder.path("lan.eml")});
    ASSERT_TRUE(comes("Reply")) << seen.toStdString();
    scope->context.begin("reply that I come");
    call("click", {{"element", find("Reply")->index}});
    ASSERT_TRUE(comes("Message body")) << seen.toStdString();
    fill("Message body", {}, "I come.");
    // Emptied on purpose, so that the app's question about the missing subject comes up during the
    // sending.
    fill("Subject", Role::textField, "");
    auto result = send("Send");
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    EXPECT_EQ(letter()["to"], (JsonArray{"lan@example.com"}));
}

TEST_F(RealLetterTest, AFileComesAlongThroughTheRealDialog) {
    // With signs that mean something in addresses, in markup and to a shell.
    const QString name = "Báo cáo #3 (50%) & more.pdf";
    // It has to lie in the documents folder, the only one the path policy lets the tool read.
    Files::write(folders.documents + "/" + name, "All is well.\n");
    registry.add(attachFile());
    scope->context.begin("Send lan@example.com " + name);

    compose("");
    // Stopped while its dialog is open.
    std::stop_source stop;
    // The dialog is recognised by the number of windows growing beyond this.
    auto before = computer.windows.all().size();
    auto stopped =
        registry.invokeUnprivileged({"attach_file", {{"name", name}}}, scope.with(stop.get_token()));
    auto stopAtDialog = [&] {
        if (computer.windows.all().size() > before) stop.request_stop();
    };
    EXPECT_THROW(await(std::move(stopped), stopAtDialog), Cancelled);
    // The cancelled call may still be tidying up after it has thrown. The second try starts only
    // when the tool is idle and the dialog has gone.
    EXPECT_TRUE(await(registry.waitUntilIdle(scope, 10s)));
    EXPECT_TRUE(runUntil([&] { return computer.windows.all().size() == before; }));

    auto result = call("attach_file", {{"name", name}});
    // "All is well." has 12 characters, and the line break makes 13.
    EXPECT_TRUE(result.output.startsWith("ATTACHED \"" + name + "\" (13 bytes)"))
        << result.output.toStdString();
    send("Send");
    auto letter = this->letter();
    EXPECT_EQ(letter["files"], (JsonObject{{name, "All is well.\n"}}));
}

} // namespace orvane
