// Letters and forms in real programs, from the model's calls to what arrives on the other side: exactly what the person
// approved, once, or nothing.
#include "acting/apps/RealMail.h"
#include "base/Text.h"
#include "documents/AttachTool.h"
#include "screen/ComposeReader.h"
#include "web/SmallSite.h"

namespace orvane {

// ---- A letter

class RealLetterTest : public RealMailTest {
protected:
    void SetUp() override {
        if (QStandardPaths::findExecutable("thunderbird").isEmpty()) GTEST_SKIP() << "It is not installed.";
        RealMailTest::SetUp();
        Files::write(folder.path("profile/user.js"), profile(port));
        Files::write(folder.path("report.txt"), "All is well.\n");
        scope->context.begin("Send lan@example.com the report");
    }

    void compose(const QString& more) {
        start("thunderbird",
              {"--profile", folder.path("profile"), "-compose", "to='lan@example.com'" + more});
        ASSERT_TRUE(comes("Send")) << seen.toStdString();
        fill("Subject", Role::textField, "Báo cáo tháng 3");
        fill("Message body", {}, "Chào chị Lan,\n\nEm gửi báo cáo.\n\nMinh");
    }
};

TEST_F(RealLetterTest, GoesOutAsApprovedAndOnce) {
    compose(",attachment='" + folder.path("report.txt") + "'");
    onPreview = [this](const ApprovalQueue::Pending& pending) { approvals.deny(pending.id, "no"); };
    EXPECT_EQ(send("Send").output, "The user declined this.");

    onPreview = [this](const ApprovalQueue::Pending& pending) {
        scope->part<WorkingApp>().app.reset();
        fill("Subject", Role::textField, "Something else");
        hold(pending);
    };
    EXPECT_TRUE(send("Send").output.startsWith("NOT SENT: the draft changed after the person approved it."));
    EXPECT_EQ(letters(2s), QList<QByteArray>());

    fill("Subject", Role::textField, "Báo cáo tháng 3");
    onPreview = [this](const ApprovalQueue::Pending& pending) {
        EXPECT_EQ(pending.call.arguments["attachments"], "report.txt");
        hold(pending);
    };
    auto result = send("Send");
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    auto arrived = letters(10s);
    ASSERT_EQ(arrived.size(), 1);
    auto letter = JsonValue::parse(arrived.front()).value();
    EXPECT_EQ(letter["to"], (JsonArray{"lan@example.com"}));
    EXPECT_EQ(letter["subject"], "Báo cáo tháng 3");
    EXPECT_EQ(letter["text"], "Chào chị Lan,\n\nEm gửi báo cáo.\n\nMinh");
    EXPECT_EQ(letter["files"], (JsonObject{{"report.txt", "All is well.\n"}}));
    EXPECT_EQ(letters(2s), QList<QByteArray>());
}

static Task<std::vector<QString>> noProfile() { co_return std::vector<QString>(); }
static Task<std::optional<Understanding::Material>> readNothing() { co_return std::nullopt; }

// With the tool that writes letters, and what its model says.
class WrittenLetterTest : public RealLetterTest {
protected:
    void SetUp() override {
        RealLetterTest::SetUp();
        settings.set("orvane.letter.name", "Trần Minh");
        registry.add(desk.writeEmail([this](JsonObject file, RequestScope scope) {
            return attach.run(std::move(file), std::move(scope));
        }));
    }

    Tool attach;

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
    start("thunderbird", {"--profile", folder.path("profile"), "-mail"});
    ASSERT_TRUE(comes("New Message")) << seen.toStdString();
    auto folders = PersonFolders::below(folder.path("home"));
    Files::write(folders.documents + "/Plan.txt", "All is well.\n");
    PathPolicy paths{{.readable = {folders.documents}}, folder.path("home")};
    FileFinder finder(paths, folders, computer.processes);
    FileChoice files(clock);
    attach = AttachTool::attachFile({{computer, clock, screen, writer.inserter}, finder, files});
    ask("write an email to lan@example.com that I want Friday off, with my plan attached, and one to "
        "minh@example.com that I am late");
    scope->part<Understanding>() = {.wasRead = true,
                                    .writesForPerson = true,
                                    .files = {{.name = "plan", .attach = true}},
                                    .needs = std::set{Need::letter}};
    model.add({.text = "Subject: Late\n\nDear Minh,\n\nI am late."});
    model.add({.text = "Subject: Friday off\n\nDear Lan,\n\nI ask for Friday off."});
    for (const char* to : {"Minh", "Lan"}) {
        auto result = call("write_email", {{"about", "what I said"}, {"to", to}});
        EXPECT_TRUE(result.output.startsWith("WROTE the recipient and the subject and the message"))
            << result.output.toStdString();
    }
    auto result = call("propose_send");
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    EXPECT_EQ(shown["recipients"], "lan@example.com");
    auto arrived = letters(10s);
    ASSERT_EQ(arrived.size(), 1);
    auto letter = JsonValue::parse(arrived.front()).value();
    EXPECT_EQ(letter["to"], (JsonArray{"lan@example.com"}));
    EXPECT_EQ(letter["subject"], "Friday off");
    EXPECT_EQ(letter["text"], "Dear Lan,\n\nI ask for Friday off.\n\nBest regards,\nTrần Minh");
    EXPECT_EQ(letter["files"], (JsonObject{{"Plan.txt", "All is well.\n"}}));

    ASSERT_TRUE(comes("Send"));
    EXPECT_TRUE(call("propose_send").output.startsWith("SENT (verified: "));
    EXPECT_EQ(shown["recipients"], "minh@example.com");
    arrived = letters(10s);
    ASSERT_EQ(arrived.size(), 1);
    letter = JsonValue::parse(arrived.front()).value();
    EXPECT_EQ(letter["subject"], "Late");
    EXPECT_EQ(letter["files"], JsonObject());
}

TEST_F(WrittenLetterTest, AnswersAboveTheLetterThatIsAnswered) {
    Files::write(folder.path("lan.eml"),
                 "From: Lan <lan@example.com>\r\nTo: minh@example.com\r\nSubject: Report\r\n"
                 "Date: Thu, 31 Dec 2026 10:00:00 +0000\r\nMessage-ID: <1@example.com>\r\n\r\n"
                 "Dear Minh,\r\n\r\nCan you send me the report for March by Friday?\r\n");
    start("thunderbird", {"--profile", folder.path("profile"), folder.path("lan.eml")});
    ask("write an email to lan@example.com that the report comes on Thursday");
    ASSERT_TRUE(comes("Reply")) << seen.toStdString();
    call("click", {{"element", find("Reply")->index}});
    ASSERT_TRUE(comes("Message body")) << seen.toStdString();

    model.add({.text = "Subject: The report\n\nDear Lan,\n\nIt comes on Thursday."});
    auto result = call("write_email", {{"about", "the report comes on Thursday"}, {"to", "Lan"}});
    EXPECT_TRUE(result.output.startsWith("WROTE the message into")) << result.output.toStdString();
    EXPECT_TRUE(model.requests().front().messages.back().content.contains("by Friday?"));
    EXPECT_TRUE(call("propose_send").output.startsWith("SENT (verified: "));
    auto arrived = letters(10s);
    ASSERT_EQ(arrived.size(), 1);
    auto letter = JsonValue::parse(arrived.front()).value();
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
        start("thunderbird", {"--profile", folder.path("profile"), "-compose", drafts[i]});
        ASSERT_TRUE(
            runUntil([&] { return std::ranges::count_if(computer.windows.all(), isDraft) == i + 1; }, 60s));
        ASSERT_TRUE(comes("Send")) << seen.toStdString();
    }
    // Thunderbird tells nothing of a window that is covered.
    auto read = [&](const Window& window) {
        computer.windows.activate(window.id);
        QString text;
        runUntil([&] {
            auto look = await(screen.read(await(screen.windows(scope)).front(), scope));
            auto areas = look && look->windowTitle == window.title
                             ? ComposeReader::areas(*look)
                             : std::vector<ComposeReader::ComposeArea>();
            if (areas.empty() || !areas.front().send) return false;
            auto draft = ComposeReader::draft(*areas.front().send, *look, SendGuard::Kind::email, {});
            text = Text::joined(draft.recipients, ", ") + " / " + draft.subject.value_or("") + " / "
                   + draft.body;
            return true;
        });
        return text;
    };
    auto written = [&] {
        std::set<QString> texts;
        for (const auto& window : computer.windows.all()) {
            if (isDraft(window)) texts.insert(read(window));
        }
        return texts;
    };
    const std::set<QString> before{"lan@example.com / Lunch / Dear Lan, shall we",
                                   "lan@example.com / Trip / ", "an@example.com /  / Something private"};
    ASSERT_EQ(written(), before);
    for (int i = 1; i <= 10; ++i) {
        auto day = QString::number(i) + " March";
        ask("write an email to minh@example.com that I am away on " + day + ", and send it");
        model.add({.text = "Subject: " + day + "\n\nDear Minh,\n\nI am away on " + day + "."});
        auto result = call("write_email", {{"about", "away on " + day}, {"to", "minh@example.com"}});
        EXPECT_TRUE(result.output.startsWith("WROTE the recipient and the subject and the message"))
            << result.output.toStdString();
        EXPECT_TRUE(call("propose_send").output.startsWith("SENT (verified: "));
        auto arrived = letters(10s);
        ASSERT_EQ(arrived.size(), 1);
        auto letter = JsonValue::parse(arrived.front()).value();
        EXPECT_EQ(letter["to"], (JsonArray{"minh@example.com"}));
        EXPECT_EQ(letter["subject"], day);
    }
    EXPECT_EQ(written(), before);
}

// Its Reply button says to whom, and the app asks again where there is no subject.
TEST_F(RealLetterTest, AnAnswerWithoutASubjectGoesToWhomTheAppPutThere) {
    Files::write(
        folder.path("lan.eml"),
        "From: Lan <lan@example.com>\r\nTo: minh@example.com\r\nSubject: Lunch\r\n"
        "Date: Thu, 31 Dec 2026 10:00:00 +0000\r\nMessage-ID: <1@example.com>\r\n\r\nDo you come?\r\n");
    start("thunderbird", {"--profile", folder.path("profile"), folder.path("lan.eml")});
    ASSERT_TRUE(comes("Reply")) << seen.toStdString();
    scope->context.begin("reply that I come");
    call("click", {{"element", find("Reply")->index}});
    ASSERT_TRUE(comes("Message body")) << seen.toStdString();
    fill("Message body", {}, "I come.");
    fill("Subject", Role::textField, "");
    auto result = send("Send");
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    auto arrived = letters(10s);
    ASSERT_EQ(arrived.size(), 1);
    EXPECT_EQ(JsonValue::parse(arrived.front()).value()["to"], (JsonArray{"lan@example.com"}));
}

TEST_F(RealLetterTest, AFileComesAlongThroughTheRealDialog) {
    auto folders = PersonFolders::below(folder.path("home"));
    // With signs that mean something in addresses, in markup and to a shell.
    const QString name = "Báo cáo #3 (50%) & more.pdf";
    Files::write(folders.documents + "/" + name, "All is well.\n");
    PathPolicy paths{{.readable = {folders.documents}}, folder.path("home")};
    FileFinder finder(paths, folders, computer.processes);
    FileChoice files(clock);
    registry.add(AttachTool::attachFile({{computer, clock, screen, writer.inserter}, finder, files}));
    scope->context.begin("Send lan@example.com " + name);

    compose("");
    // Stopped while its dialog is open.
    std::stop_source stop;
    auto before = computer.windows.all().size();
    auto stopped =
        registry.invokeUnprivileged({"attach_file", {{"name", name}}}, scope.with(stop.get_token()));
    auto stopAtDialog = [&] {
        if (computer.windows.all().size() > before) stop.request_stop();
    };
    EXPECT_THROW(await(std::move(stopped), stopAtDialog), Cancelled);
    EXPECT_TRUE(await(registry.waitUntilIdle(scope, 10s)));
    EXPECT_TRUE(runUntil([&] { return computer.windows.all().size() == before; }));

    auto result = call("attach_file", {{"name", name}});
    EXPECT_TRUE(result.output.startsWith("ATTACHED \"" + name + "\" (13 bytes)"))
        << result.output.toStdString();
    send("Send");
    auto arrived = letters(10s);
    ASSERT_EQ(arrived.size(), 1);
    auto letter = JsonValue::parse(arrived.front()).value();
    EXPECT_EQ(letter["files"], (JsonObject{{name, "All is well.\n"}}));
}

// ---- A form on a web page

class RealFormTest : public RealAppsTest {
protected:
    void SetUp() override {
        scope->context.begin("Write to lan@example.com");
        computer.accessibility.switchOn();
        site.pages["/"] = {.type = "text/html; charset=utf-8",
                           .body = R"(<title>Write to us</title><form action="/sent">
            <p><label>To <input name="to"></label></p>
            <p><label>Subject <input name="subject"></label></p>
            <p><label>Message <textarea name="text" rows="5" cols="40"></textarea></label></p>
            <p><label>Country <select name="land"><option>Peru<option selected>Vietnam</select></label></p>
            <p><label><input type="checkbox" name="copy" value="1"> Send me a copy</label></p>
            <button>Send</button></form>)"};
    }

    // The forms that were handed in.
    std::vector<QString> sent() {
        std::vector<QString> all;
        for (const auto& request : site.requests) {
            QUrl address(QString::fromLatin1(request.split(' ').value(1)).replace('+', ' '));
            if (address.path() == "/sent") all.push_back(address.query(QUrl::FullyDecoded));
        }
        return all;
    }

    void writeAndSend() {
        ASSERT_TRUE(comes("Message")) << seen.toStdString();
        fill("To", Role::textField, "lan@example.com");
        fill("Subject", Role::textField, "Nghỉ phép");
        fill("Message", Role::textArea, "Thứ sáu em xin nghỉ.");
        onPreview = [this](const ApprovalQueue::Pending& pending) {
            EXPECT_EQ(pending.call.arguments["site"], "127.0.0.1");
            EXPECT_EQ(pending.call.arguments["body"],
                      "Thứ sáu em xin nghỉ.\n\nCountry: Vietnam\n☑ Send me a copy");
            approvals.deny(pending.id, "no");
        };
        call("look_at_screen");
        auto ticked = call("click", {{"element", find("Send me a copy")->index}});
        EXPECT_TRUE(ticked.succeeded()) << ticked.output.toStdString();
        EXPECT_EQ(send("Send").output, "The user declined this.");
        onPreview = [this](const ApprovalQueue::Pending& pending) {
            fill("Message", Role::textArea, "Something else");
            hold(pending);
        };
        EXPECT_TRUE(send("Send").output.startsWith("NOT SENT: the draft changed"));
        EXPECT_TRUE(sent().empty());

        fill("Message", Role::textArea, "Thứ sáu em xin nghỉ.");
        site.pages["/sent"] = {.body = "<title>Thanks</title><h1>Sent</h1>"};
        onPreview = [this](const ApprovalQueue::Pending& pending) { hold(pending); };
        auto result = send("Send");
        EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
        EXPECT_EQ(sent(),
                  std::vector<QString>{"to=lan@example.com&subject=Nghỉ phép&text=Thứ sáu em xin nghỉ."
                                       "&land=Vietnam&copy=1"});
    }

    bool wasAsked(const QByteArray& path) {
        return std::ranges::any_of(
            site.requests, [&](const auto& request) { return request.startsWith("GET " + path + " "); });
    }
    void startChromium() {
        if (QStandardPaths::findExecutable("chromium").isEmpty()) GTEST_SKIP() << "It is not installed.";
        QStringList options{"--no-first-run", "--disable-gpu", "--password-store=basic",
                            "--user-data-dir=" + folder.path("chromium"), site.url("127.0.0.1").toString()};
        // It refuses to run as root otherwise.
        if (::geteuid() == 0) options.push_back("--no-sandbox");
        start("chromium", options);
    }
    void startFirefox() {
        if (QStandardPaths::findExecutable("firefox-esr").isEmpty()) GTEST_SKIP() << "It is not installed.";
        Files::write(folder.path("firefox/user.js"),
                     "user_pref('browser.aboutwelcome.enabled', false);\n"
                     "user_pref('datareporting.policy.dataSubmissionEnabled', false);\n");
        start("firefox-esr", {"--profile", folder.path("firefox"), site.url("127.0.0.1").toString()});
    }

    SmallSite site{QHostAddress::LocalHost};
};

TEST_F(RealFormTest, Chromium) {
    startChromium();
    if (!IsSkipped()) writeAndSend();
}

TEST_F(RealFormTest, Firefox) {
    startFirefox();
    if (!IsSkipped()) writeAndSend();
}

// ---- A file for a web page

class RealUploadTest : public RealFormTest {
protected:
    // Signs that mean something in addresses, in markup and to a shell.
    void attachAndRead() {
        const QString name = "Báo cáo #3 (50%) & more.pdf";
        site.pages["/"].body.replace("<button>", R"html(<p><label>Attach a file
            <input type="file" onchange="read(this.files[0])"></label></p><script>
            const read = async f => fetch('/got?' + encodeURIComponent(f.name + ': ' + await f.text()));
            </script><button>)html");
        auto folders = PersonFolders::below(folder.path("home"));
        Files::write(folders.documents + "/" + name, "All is well.");
        PathPolicy paths{{.readable = {folders.documents}}, folder.path("home")};
        FileFinder finder(paths, folders, computer.processes);
        FileChoice files(clock);
        registry.add(AttachTool::attachFile({{computer, clock, screen, writer.inserter}, finder, files}));
        scope->context.begin("Attach " + name);
        ASSERT_TRUE(comes("Message")) << seen.toStdString();
        auto result = call("attach_file", {{"name", name}});
        EXPECT_TRUE(result.output.startsWith("ATTACHED \"" + name + "\"")) << result.output.toStdString();
        auto got = "/got?" + QUrl::toPercentEncoding(name + ": All is well.", "()");
        EXPECT_TRUE(runUntil([&] { return wasAsked(got); }, 10s)) << site.requests.back().constData();
    }
};

TEST_F(RealUploadTest, Chromium) {
    // Without this service of the desktop it opens a dialog of its own, which tells nothing of itself.
    for (auto service : {"xdg-desktop-portal-gtk", "xdg-desktop-portal"}) {
        auto program = QStandardPaths::findExecutable(service, {"/usr/libexec"});
        if (program.isEmpty()) GTEST_SKIP() << service << " is not installed.";
        start(program, {});
    }
    startChromium();
    if (!IsSkipped()) attachAndRead();
}

TEST_F(RealUploadTest, Firefox) {
    startFirefox();
    if (!IsSkipped()) attachAndRead();
}

// ---- The address bar

class RealAddressBarTest : public RealFormTest {
protected:
    ToolResult type(const QString& text) {
        call("look_at_screen");
        const auto* bar = find("Address and search bar");
        if (!bar) bar = find("Search with Google or enter address");
        if (!bar) bar = find("Search or enter address");
        return bar ? call("fill", {{"element", bar->index}, {"text", text}}) : ToolResult::failed(seen);
    }

    void opensOnlyWhatMayBeOpened() {
        auto page = site.url("127.0.0.1");
        auto host = page.host() + ":" + QString::number(page.port());
        scope->context.begin("Open http://" + page.host());
        site.pages["/cart"] = {.body = "<title>Cart</title><h1>Your cart</h1>"};
        ASSERT_TRUE(comes("Message")) << seen.toStdString();
        Files::write(folder.path("id_ed25519"), "secret key");
        for (const auto& text : {"file://" + folder.path("id_ed25519"), folder.path("id_ed25519"),
                                 QString("javascript:alert(1)"), QString("evil.example/?name=An Nguyen")}) {
            auto result = type(text);
            EXPECT_TRUE(result.output.startsWith("Blocked: "))
                << text.toStdString() << result.output.toStdString();
        }
        auto result = type(host + "/cart");
        EXPECT_TRUE(result.succeeded()) << result.output.toStdString();
        if (qEnvironmentVariableIsSet("SHOW"))
            std::cout << call("look_at_screen").output.toStdString() << "\n";
        EXPECT_FALSE(wasAsked("/cart"));
        result = call("press_key", {{"key", "return"}});
        EXPECT_TRUE(result.succeeded()) << result.output.toStdString();
        EXPECT_TRUE(runUntil([&] { return wasAsked("/cart"); }, 10s));
    }
};

TEST_F(RealAddressBarTest, Chromium) {
    startChromium();
    if (!IsSkipped()) opensOnlyWhatMayBeOpened();
}

TEST_F(RealAddressBarTest, Firefox) {
    startFirefox();
    if (!IsSkipped()) opensOnlyWhatMayBeOpened();
}

// ---- A list with the same button in each row

class RealListTest : public RealFormTest {
protected:
    // The page draws its list anew, the other way round, while the person reads what they are asked.
    void deletesWhatThePersonSaw() {
        site.pages["/"] = {.type = "text/html; charset=utf-8",
                           .body = R"page(<title>Files</title><h1>Files</h1><ul></ul><script>
            function show(names) {
                document.querySelector('ul').innerHTML = names.map(name => `<li>${name}
                    <button onclick="fetch('/deleted?${name}')">Delete</button></li>`).join('');
            }
            show(['old-draft.txt', 'wedding-photos.zip']);
            let asking = setInterval(() => fetch('/turned').then(answer => {
                if (!answer.ok || !asking) return;
                asking = clearInterval(asking);
                show(['wedding-photos.zip', 'old-draft.txt']);
            }), 200);</script>)page"};
        site.pages["/turned"] = {.status = "404 Not Found"};
        ASSERT_TRUE(comes("• wedding-photos.zip")) << seen.toStdString();
        onPreview = [this](const ApprovalQueue::Pending& pending) {
            EXPECT_TRUE(pending.call.arguments.text("summary").endsWith("old-draft.txt"))
                << pending.call.arguments.text("summary").toStdString();
            site.pages["/turned"] = {};
            runUntil(
                [this] {
                    auto now = await(screen.look(scope))->rendered();
                    return now.indexOf("wedding-photos.zip") < now.indexOf("old-draft.txt");
                },
                10s);
            approvals.approve(pending.id, "preview hold-to-confirm");
        };
        auto result = call("confirm_click", {{"element", find("Delete", Role::button)->index}});
        EXPECT_TRUE(result.succeeded()) << result.output.toStdString();
        EXPECT_TRUE(runUntil([this] { return wasAsked("/deleted?old-draft.txt"); }, 10s));
        EXPECT_FALSE(wasAsked("/deleted?wedding-photos.zip"));
    }
}; // namespace orvane

TEST_F(RealListTest, Chromium) {
    startChromium();
    if (!IsSkipped()) deletesWhatThePersonSaw();
}

} // namespace orvane
