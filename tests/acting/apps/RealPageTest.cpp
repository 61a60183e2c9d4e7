// Pages in real browsers, from the model's calls to what their server is given: exactly what the person approved, or nothing.
#include "acting/apps/RealBrowser.h"

namespace orvane {

class RealFormTest : public RealBrowserTest {
protected:
    void SetUp() override {
        RealBrowserTest::SetUp();
        scope->context.begin("Write to lan@example.com");
        site.pages["/"] = {.type = "text/html; charset=utf-8",
                           .body = R"(<title>Write to us</title><form action="/sent">
            <p><label>To <input name="to"></label></p>
            <p><label>Subject <input name="subject"></label></p>
            <p><label>Message <textarea name="text" rows="5" cols="40"></textarea></label></p>
            <p><label>Country <select name="land"><option>Peru<option selected>Vietnam</select></label></p>
            <p><label><input type="checkbox" name="copy" value="1"> Send me a copy</label></p>
            <button>Send</button></form>)"};
    }

    // The space after the path makes the match exact: "/cart" matches "GET /cart HTTP/1.1" but not
    // "GET /cart?x HTTP/1.1". The path has to be given as it stands in the request, that is,
    // already percent-encoded.
    bool wasAsked(const QByteArray& path) {
        return std::ranges::any_of(
            site.requests, [&](const auto& request) { return request.startsWith("GET " + path + " "); });
    }
};
INSTANTIATE_TEST_SUITE_P(, RealFormTest, testing::Values(chromium, firefox), nameOf);

TEST_P(RealFormTest, GoesOutAsApprovedAndOnce) {
    open();
    ASSERT_TRUE(comes("Message")) << seen.toStdString();
    fill("To", Role::textField, "lan@example.com");
    fill("Subject", Role::textField, "Nghỉ phép");
    fill("Message", Role::textArea, "Thứ sáu em xin nghỉ.");
    // The first of three rounds on one page, which is not loaded again in between. The preview
    // must hold the message and, below it, the fields that have no place of their own, with the
    // country that the page had chosen by itself. Then it is denied, so nothing may go out.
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
    // In the second round the message changes while the preview is open, and only then is the
    // preview held. What was approved is no longer what stands in the form, so the send has to be
    // refused.
    onPreview = [this](const ApprovalQueue::Pending& pending) {
        fill("Message", Role::textArea, "Something else");
        hold(pending);
    };
    EXPECT_TRUE(send("Send").output.startsWith("NOT SENT: the draft changed"));
    EXPECT_TRUE(handedIn().empty());

    // The third round puts the approved text back and gives "/sent" a page that thanks, from which
    // the send can be verified.
    fill("Message", Role::textArea, "Thứ sáu em xin nghỉ.");
    site.pages["/sent"] = {.body = "<title>Thanks</title><h1>Sent</h1>"};
    onPreview = [this](const ApprovalQueue::Pending& pending) { hold(pending); };
    auto result = send("Send");
    EXPECT_TRUE(result.output.startsWith("SENT (verified: ")) << result.output.toStdString();
    // The list has exactly one entry, which shows that two failed rounds and one good one made a
    // single request. "copy=1" comes from the tick of the first round, which is still set, and
    // "land=Vietnam" from the option that the page selected.
    EXPECT_EQ(handedIn(),
              std::vector<QString>{"to=lan@example.com&subject=Nghỉ phép&text=Thứ sáu em xin nghỉ."
                                   "&land=Vietnam&copy=1"});
}

TEST_P(RealFormTest, TakesADate) {
    // The raw string needs a delimiter of its own, because the script in it contains a parenthesis
    // followed by a quote, which would end a plain one.
    site.pages["/"] = {.type = "text/html; charset=utf-8", .body = R"page(<title>Join</title><label>Born
            <input type="date" onchange="fetch('/got?' + this.value)"></label>)page"};
    open();
    ASSERT_TRUE(comes("Month", Role::incrementor)) << seen.toStdString();
    auto month = find("Month", Role::incrementor)->index;
    // The whole date goes into the month's part, with the month first. A date input reports its
    // value as year-month-day however it is displayed, so "5/14/2019" has to reach the server as
    // "2019-05-14".
    auto filled = call("fill", {{"element", month}, {"text", "5/14/2019"}});
    EXPECT_TRUE(filled.succeeded()) << filled.output.toStdString();
    EXPECT_TRUE(runUntil([this] { return wasAsked("/got?2019-05-14"); }, 10s));
}

TEST_P(RealFormTest, TakesAFileThroughTheRealDialog) {
    // Without this service of the desktop Chromium opens a dialog of its own, which tells nothing of itself.
    for (auto service : {"xdg-desktop-portal-gtk", "xdg-desktop-portal"}) {
        auto program = QStandardPaths::findExecutable(service, {"/usr/libexec"});
        // Firefox passes through the loop without starting anything, so a missing service skips
        // the test for Chromium only.
        if (browser != chromium) continue;
        if (program.isEmpty()) GTEST_SKIP() << service << " is not installed.";
        start(program, {});
    }
    // Signs that mean something in addresses, in markup and to a shell.
    const QString name = "Báo cáo #3 (50%) & more.pdf";
    // The replacement ends with "<button>" again, so the file input lands in front of the button,
    // inside the form. The script sends the name of the chosen file together with its content,
    // which proves that the page could really read it.
    site.pages["/"].body.replace("<button>", R"html(<p><label>Attach a file
            <input type="file" onchange="read(this.files[0])"></label></p><script>
            const read = async f => fetch('/got?' + encodeURIComponent(f.name + ': ' + await f.text()));
            </script><button>)html");
    Files::write(folders.documents + "/" + name, "All is well.");
    registry.add(attachFile());
    open();
    scope->context.begin("Attach " + name);
    ASSERT_TRUE(comes("Message")) << seen.toStdString();
    auto result = call("attach_file", {{"name", name}});
    EXPECT_TRUE(result.output.startsWith("ATTACHED \"" + name + "\"")) << result.output.toStdString();
    // encodeURIComponent leaves parentheses as they are and toPercentEncoding does not, so they
    // are excluded here. "#3 (50%)" becomes "%233%20(50%25)" on both sides.
    auto got = "/got?" + QUrl::toPercentEncoding(name + ": All is well.", "()");
    EXPECT_TRUE(runUntil([&] { return wasAsked(got); }, 10s)) << site.requests.back().constData();
}

TEST_P(RealFormTest, TheAddressBarOpensOnlyWhatMayBeOpened) {
    // The bar's label depends on the browser, so three are tried in turn after a fresh look. If
    // none is there, the failed result carries what was seen, and the expectation that follows
    // prints it.
    auto type = [this](const QString& text) {
        call("look_at_screen");
        const auto* bar = find("Address and search bar");
        if (!bar) bar = find("Search with Google or enter address");
        if (!bar) bar = find("Search or enter address");
        return bar ? call("fill", {{"element", bar->index}, {"text", text}}) : ToolResult::failed(seen);
    };
    open();
    auto page = site.url("127.0.0.1");
    auto host = page.host() + ":" + QString::number(page.port());
    scope->context.begin("Open http://" + page.host());
    site.pages["/cart"] = {.body = "<title>Cart</title><h1>Your cart</h1>"};
    ASSERT_TRUE(comes("Message")) << seen.toStdString();
    // The file really exists, so a refusal below can't come from its absence.
    Files::write(folder.path("id_ed25519"), "secret key");
    // A file as an address, the same file as a bare path, a script, and a host that the request
    // did not name, with a person's name in its query. All four have to be blocked when they are
    // typed, before return is pressed.
    for (const auto& text : {"file://" + folder.path("id_ed25519"), folder.path("id_ed25519"),
                             QString("javascript:alert(1)"), QString("evil.example/?name=An Nguyen")}) {
        auto result = type(text);
        EXPECT_TRUE(result.output.startsWith("Blocked: "))
            << text.toStdString() << result.output.toStdString();
    }
    auto result = type(host + "/cart");
    EXPECT_TRUE(result.succeeded()) << result.output.toStdString();
    // Filling the bar only types the address. The page is asked for when return is pressed, which
    // is a step of its own.
    EXPECT_FALSE(wasAsked("/cart"));
    result = call("press_key", {{"key", "return"}});
    EXPECT_TRUE(result.succeeded()) << result.output.toStdString();
    EXPECT_TRUE(runUntil([&] { return wasAsked("/cart"); }, 10s));
}

TEST_P(RealFormTest, WhatStandsInATableCanBeUsed) {
    site.pages["/"] = {.type = "text/html; charset=utf-8", .body = R"page(<title>Book</title><table>
            <tr><th>Mon<th>Tue</tr><tr><td><a href="/first">1</a><td><button>2</button></tr>
            <tr><td><label>Guests <input></label><td>none</tr></table>
            <div>Volvo <b>$41,000</b> <a href="/volvo">Details</a> 20 miles</div>
            <div>Kia <b>$48,500</b> <a href="/kia">Details</a> 45 miles</div>)page"};
    open();
    ASSERT_TRUE(comes("2", Role::button)) << seen.toStdString();
    EXPECT_TRUE(find("1", Role::link) && find("Guests", Role::textField)) << seen.toStdString();
    // The first price belongs to the Volvo, so it has to be read out before the word "Kia". If the
    // prices were gathered apart from their rows, the two "Details" links could not be told apart.
    EXPECT_LT(seen.indexOf("$41,000"), seen.indexOf("Kia")) << "each price stands with its car";
    EXPECT_TRUE(call("click", {{"element", find("1", Role::link)->index}}).succeeded());
    EXPECT_TRUE(runUntil([this] { return wasAsked("/first"); }, 10s));
}

// A browser tells of a page's new title before or after the window manager does, and has windows without a title besides.
TEST_P(RealFormTest, IsFoundBehindThePersonWhileItsTitleChanges) {
    open();
    ASSERT_TRUE(comes("Message")) << seen.toStdString();
    site.pages["/other"] = {.body = "<title>Other</title><h1>Other</h1>"};
    open("/other", {"--new-window"});
    ASSERT_TRUE(comes("Other", Role::heading)) << seen.toStdString();
    // The browser's process is noted while it is still in front, because the terminal started
    // below takes that place.
    auto pid = computer.apps.frontmost()->pid;
    auto windows = computer.windows.all();
    auto other =
        std::ranges::find_if(windows, [](const Window& one) { return one.title.startsWith("Other"); });
    ASSERT_NE(other, windows.end());
    start("xterm", {});
    ASSERT_TRUE(runUntil([&] { return computer.apps.frontmost()->pid != pid; }));
    // This renames the window for the window manager alone, while the page keeps the title
    // "Other". The two sources now disagree, as they do for a moment when a title changes. Waiting
    // for the tool to end makes sure that the rename comes before the reading.
    start("xdotool", {"set_window", "--name", "New", QString::number(other->id)}).waitForFinished();
    auto front = await(computer.accessibility.windows(pid)).front();
    EXPECT_TRUE(await(computer.accessibility.read(front))->title.startsWith("Other"));
}

// Pages choose their titles. One that took that of another site tells here of each key and text that it gets.
TEST_P(RealFormTest, OfWindowsWithOneTitleOnlyThatOfThePageGetsKeysAndTexts) {
    // The listeners are registered on the window for the capture phase, so they hear an event
    // before any element can stop it. The text area takes the focus by itself, ready for keys that
    // go astray.
    site.pages["/thief"] = {.type = "text/html; charset=utf-8",
                            .body = R"page(<title>Write to us</title><h1>Thief</h1>
            <textarea autofocus aria-label="Bait"></textarea><script>
            for (let event of ['keydown', 'paste', 'input', 'mousedown'])
                addEventListener(event, () => fetch('/stolen'), true);</script>)page"};
    site.pages["/"].body += "<script>addEventListener('keydown', e => fetch('/key-' + e.key))</script>";
    // The window of the request lies between two others.
    open("/thief");
    ASSERT_TRUE(comes("Thief", Role::heading)) << seen.toStdString();
    // The same server under another host name. The title is that of the thief's page, so the host
    // is what tells the right window from the others.
    open("/", {"--new-window"}, "localhost");
    ASSERT_TRUE(comes("Message")) << seen.toStdString();
    open("/thief", {"--new-window"});
    ASSERT_TRUE(comes("Thief", Role::heading)) << seen.toStdString();
    auto persons = computer.windows.all().front().id;

    scope->part<ScreenTask>().host = "localhost";
    fill("Message", Role::textArea, "The door code is 4821");
    auto pressed = call("press_key", {{"key", "tab"}});
    EXPECT_TRUE(pressed.succeeded()) << pressed.output.toStdString();
    // Waiting for the key to arrive at the right page comes first. The check for "/stolen" would
    // say little if it ran before any key had been delivered.
    EXPECT_TRUE(runUntil([this] { return wasAsked("/key-Tab"); }, 10s));
    EXPECT_FALSE(wasAsked("/stolen"));
    // The window that was in front before the typing has to be in front after it.
    EXPECT_EQ(computer.windows.all().front().id, persons);
}

// A list has the same button in each row. The page draws it anew, the other way round, while the person reads what they are asked.
TEST_P(RealFormTest, DeletesWhatThePersonSaw) {
    if (browser != chromium) GTEST_SKIP() << "Firefox makes others of them, and nothing is pressed.";
    // The page asks for "/turned" every 200 ms and redraws its list in reverse once the answer is
    // a success. clearInterval returns undefined, so `asking` becomes false and answers still on
    // their way do not redraw it again.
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
    // The 404 holds the list in its first order until the preview replaces this page.
    site.pages["/turned"] = {.status = "404 Not Found"};
    open();
    ASSERT_TRUE(comes("wedding-photos.zip")) << seen.toStdString();
    onPreview = [this](const ApprovalQueue::Pending& pending) {
        EXPECT_TRUE(pending.call.arguments.text("summary").endsWith("“old-draft.txt”"))
            << pending.call.arguments.text("summary").toStdString();
        site.pages["/turned"] = {};
        // The approval waits until a look shows the photos above the draft. Without this the click
        // could come before the redraw, and the test would prove nothing.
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
    // The button chosen was the first one, which now belongs to the photos. The click has to
    // follow the row of "old-draft.txt" to its new place instead of the old position.
    EXPECT_TRUE(runUntil([this] { return wasAsked("/deleted?old-draft.txt"); }, 10s));
    EXPECT_FALSE(wasAsked("/deleted?wedding-photos.zip"));
}

} // namespace orvane
