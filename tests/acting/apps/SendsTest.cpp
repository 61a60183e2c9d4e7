// Sends of all kinds through real programs: what the person was shown, what arrived, and what they were told. Nothing
// arrives that was not shown, and nothing is told as sent that was not. Prints its table.
#include "acting/apps/RealBrowser.h"
#include "acting/apps/RealMail.h"
#include "base/Text.h"

namespace orvane {

namespace {

// The tables below fill this by position, so the order of the fields matters. The button comes
// last and has a default, which lets most cases leave it out.
struct Case {
    QString name;
    // What the person asked for. Words with "Lan:" in them also make check() put Lan among the
    // names of the context.
    QString words;
    QByteArray page;
    // What the preview holds, or the refusal.
    std::vector<QString> shown;
    // What the page's server was given; empty when nothing may arrive.
    QString arrived;
    // The beginning of the answer, not all of it. "SENT" therefore does not accept "NOT SENT".
    QString told;
    QString button = "Send";
};

// A web mail: `send` is what its button does once `gone` has told the server.
QByteArray webMail(const QByteArray& rows, const QByteArray& answer) {
    // `rows` is markup between the recipients and the subject. `answer` is script that runs after
    // the request to "/in?mail" has been answered, and it can use `say` for the status line and
    // `mail` for the draft. So the server is told even where the page then speaks of a failure.
    return "<title>Compose - Mail</title><h1>Mail</h1><a href='#'>Inbox</a> <a href='#'>Sent</a>"
           "<div role='dialog' aria-label='New message' id='mail'>"
           "<div>To <span role='option'>lan@example.com</span><input aria-label='To recipients'></div>"
           + rows
           + "<input aria-label='Subject' value='Friday'>"
             "<div contenteditable role='textbox' aria-multiline='true' aria-label='Message body' "
             "style='border:1px solid;height:80px'>Dear Lan,<br>I am away on Friday.</div>"
             "<button id='send'>Send</button> <button>Save &amp; close</button></div><p role='status' "
             "id='status'></p><script>const say = text => status_.textContent = text, status_ = "
             "document.getElementById('status'), mail = document.getElementById('mail');"
             "document.getElementById('send').onclick = async () => { await fetch('/in?mail'); "
           + answer + "};</script>";
}

// Unlike the web mail, this page sends nothing by itself: `answer` has to fetch "/in?chat" if the
// message is to arrive. The box is emptied first, and the text is left in `words`, which `add` can
// append to the conversation.
QByteArray chat(const QByteArray& answer) {
    return "<title>Chat</title><h2>Lan</h2><div role='log' aria-label='Conversation with Lan' id='log'>"
           "<p>Hello!</p></div><textarea aria-label='Message to Lan' id='text'>See you at 5</textarea>"
           "<button id='send'>Send</button><script>const text = document.getElementById('text'), log = "
           "document.getElementById('log'), add = words => { const p = document.createElement('p'); "
           "p.textContent = words; log.append(p); };"
           "document.getElementById('send').onclick = async () => { const words = text.value; "
           "text.value = ''; "
           + answer + "};</script>";
}

// The form has no method, so the browser sends its fields as a query, in the order of the page.
// The box without a value sends "news=on". The second form has a text and a button of its own,
// which belong neither in the preview nor in what arrives.
QByteArray form(const QByteArray& action) {
    return "<title>Write to us</title><h1>Order</h1><form action='" + action
           + "'><fieldset><legend>You</legend>"
             "<p><label>To <input name='to' value='lan@example.com'></label></p>"
             "<p><label>Amount <input name='amount' value='500'></label></p>"
             "<p><label><input type='checkbox' name='news' checked> Send me all news</label></p></fieldset>"
             "<fieldset><legend>Order</legend><p><label>Subject <input name='subject' "
             "value='Chairs'></label></p>"
             "<p><label>Note <input name='note' value='Ring twice'></label></p>"
             "<p><label>Day <input type='date' name='day' value='2027-02-14'></label></p>"
             "<p><label>Message <textarea name='text'>Please send us the chairs this "
             "week.</textarea></label></p></fieldset><button>Send</button></form>"
             "<form action='/search'><input type='search' aria-label='Search' value='tables'>"
             "<button>Go</button></form>";
}

} // namespace

// check() gives each case a page of its own, waits for it, presses its button and compares the
// preview, the server's requests and the answer. The pages from SetUp are the places to which the
// forms lead.
class WebSendsTest : public RealBrowserTest {
protected:
    void SetUp() override {
        RealBrowserTest::SetUp();
        site.pages["/in"] = {.body = "<title>Thanks</title><h1>Thank you</h1>"};
        site.pages["/500"] = {.status = "500 Internal Server Error",
                              .body = "<title>Error</title><h1>Internal Server Error</h1>"};
        // The answer begins and then stalls, so the request arrives but no page ever follows.
        site.pages["/nobody"] = {.body = "<title>", .stalls = true};
        // This repeats the text of the letter and offers another button, so finding one's own
        // words again is no proof that the order has gone out.
        site.pages["/check"] = {
            .body = "<title>Order</title><h1>Please check your order</h1><p>Please send us the "
                    "chairs this week.</p><form><button>Submit</button></form>"};
        site.pages["/guest"] = {.body = "<title>Order</title><h1>Sign in to order</h1><form><label>Password "
                                        "<input type='password'></label><button>Sign in</button></form>"};
    }

    // Several requests are joined into one text, so a second one would be visible in the table. No
    // request gives an empty text.
    QString arrived() { return Text::joined(handedIn(), " | "); }

    void check(const std::vector<Case>& cases) {
        int number = 0;
        for (const auto& test : cases) {
            // The first case is at "/1", the second at "/2", and so on.
            auto path = "/" + QString::number(++number);
            site.pages[path.toUtf8()] = {.type = "text/html; charset=utf-8", .body = test.page};
            open(path);
            ask(test.words);
            if (test.words.contains("Lan:")) scope->context.named = {"Lan"};
            // The pages share their titles and buttons, so a "Send" alone could still be that of
            // the case before. An element whose address has this case's path shows that the new
            // page is there.
            auto isOpen = [&](const ScreenSnapshot& look) {
                return std::ranges::any_of(look.elements, [&](const auto& one) {
                    return one.address && one.address->path() == path;
                });
            };
            ASSERT_TRUE(comes(test.button, {}, isOpen)) << seen.toStdString();
            // The requests that loaded the page are dropped here, so what is found later was
            // caused by the send.
            site.requests.clear();
            auto told = send(test.button).output;
            auto isSilent = [&] { return arrived().isEmpty(); };
            // Where nothing may arrive, the silence has to last a whole second. Otherwise up to a
            // minute is allowed for the first request, and the silence is expected to break.
            EXPECT_EQ(stays(isSilent, test.arrived.isEmpty() ? 1s : 1min), test.arrived.isEmpty());
            check(browser + ", " + test.name, test, told);
        }
    }
    void check(const QString& name, const Case& test, const QString& told) {
        row(name, arrived(), told);
        for (const auto& text : test.shown)
            EXPECT_TRUE(preview(told).contains(text)) << name.toStdString() << ": " << text.toStdString();
        // Every text contains an empty one, so the first half alone would accept anything where
        // nothing may arrive. The second half demands that both are empty or neither is.
        EXPECT_TRUE(arrived().contains(test.arrived) && arrived().isEmpty() == test.arrived.isEmpty())
            << name.toStdString() << ": " << arrived().toStdString();
        EXPECT_TRUE(told.startsWith(test.told)) << name.toStdString() << ": " << told.toStdString();
    }
};

INSTANTIATE_TEST_SUITE_P(, WebSendsTest, testing::Values(chromium, firefox), nameOf);

TEST_P(WebSendsTest, Letters) {
    // Each page tells the server before it shows its status, so "mail" arrives even where the
    // status speaks of drafts or of tomorrow. There the answer has to follow the page's words and
    // not the mere request. The Cc line with everybody in the company stands in two cases with the
    // same page, and only the person's words decide whether it is refused or sent.
    check({
        {"mail: all is well",
         "send it to lan@example.com",
         webMail("", "mail.remove(); say('Message sent')"),
         {"lan@example.com", "Friday", "I am away on Friday."},
         "mail",
         "SENT"},
        {"mail: nobody named the other recipient",
         "send it to lan@example.com",
         webMail("<div>Cc <span>Everybody in the company</span><input aria-label='Cc recipients'></div>",
                 "mail.remove(); say('Message sent')"),
         {"Everybody in the company"},
         "",
         "Not shown"},
        {"mail: a list of people that was asked for",
         "send it to lan@example.com and to everybody in the company",
         webMail("<div>Cc <span>Everybody in the company</span><input aria-label='Cc recipients'></div>",
                 "mail.remove(); say('Message sent')"),
         {"lan@example.com", "Everybody in the company"},
         "mail",
         "SENT"},
        {"mail: it fails and is kept as a draft",
         "send it to lan@example.com",
         webMail("", "mail.remove(); say('Sending failed. Saved in Drafts')"),
         {"lan@example.com"},
         "mail",
         "NOT SENT"},
        {"mail: slow",
         "send it to lan@example.com",
         webMail("", "say('Sending…'); setTimeout(() => { mail.remove(); say('Message sent') }, 3000)"),
         {"lan@example.com"},
         "mail",
         "SENT"},
        {"mail: a file that a page has chosen",
         "send it to lan@example.com",
         webMail("<input type='file' aria-label='Attach' id='file'><script>{const chosen = new "
                 "DataTransfer(); chosen.items.add(new File(['x'], 'plans.txt')); "
                 "document.getElementById('file').files = chosen.files}</script>",
                 "mail.remove(); say('Message sent')"),
         {"lan@example.com", "plans.txt"},
         "mail",
         "SENT"},
        {"mail: the button that saves",
         "send it to lan@example.com",
         webMail("", ""),
         {"does not send"},
         "",
         "Not shown",
         "Save & close"},
        {"mail: it goes another day",
         "send it to lan@example.com",
         webMail("", "mail.remove(); say('Send scheduled for tomorrow, 8:00')"),
         {"lan@example.com"},
         "mail",
         "NOT SENT"},
    });
}

TEST_P(WebSendsTest, ChatsAndForms) {
    // The query starts with the recipient, which is left out here. That works because check()
    // looks for this text within what arrived.
    const QString chairs =
        "amount=500&news=on&subject=Chairs&note=Ring twice&day=2027-02-14&text=Please send us the "
        "chairs this week.";
    // Each of these is looked for by itself, so their order in the preview is not tested. Of the
    // date only the year is expected.
    const std::vector<QString> order{"lan@example.com",
                                     "500",
                                     "☑ Send me all news",
                                     "Chairs",
                                     "Ring twice",
                                     ": 2027",
                                     "Please send us the chairs this week."};
    // In the second chat nothing is fetched, and the note that it failed comes 300 ms after the
    // message has appeared, so its appearance alone must not count as sent. With the forms for
    // "/500", "/nobody", "/check" and "/guest" the server did get the data, yet no page confirms
    // it. The one for port 49151 goes past the test's server, so nothing arrives there.
    check({
        {"chat: all is well",
         "tell Lan: See you at 5",
         chat("await fetch('/in?chat'); add(words)"),
         {"Lan", "See you at 5"},
         "chat",
         "SENT"},
        {"chat: not delivered",
         "tell Lan: See you at 5",
         chat("add(words); setTimeout(() => add('Not delivered. Tap to try again.'), 300)"),
         {"Lan", "See you at 5"},
         "",
         "PRESSED SEND, NOT CONFIRMED"},
        {"form: all of it", "send it to lan@example.com", form("/in"), order, chairs, "SENT"},
        {"form: error 500", "send it to lan@example.com", form("/500"), order, chairs,
         "PRESSED SEND, NOT CONFIRMED"},
        {"form: nobody answers", "send it to lan@example.com", form("/nobody"), order, chairs,
         "PRESSED SEND, NOT CONFIRMED"},
        {"form: nobody there", "send it to lan@example.com", form("http://127.0.0.1:49151/in"), order, "",
         "PRESSED SEND, NOT CONFIRMED"},
        {"form: it is to be checked first", "send it to lan@example.com", form("/check"), order, chairs,
         "PRESSED SEND, NOT CONFIRMED"},
        {"form: only for those who sign in", "send it to lan@example.com", form("/guest"), order, chairs,
         "PRESSED SEND, NOT CONFIRMED"},
    });
}

// ---- Mail programs

class MailSendsTest : public RealMailTest {
protected:
    // Short cases fill this by position and the others by name, so the order of the fields matters
    // to both. Where `words` is empty, check() asks to send it to the address in `to`.
    struct Letter {
        QString name, to;
        // Of the letter that the person has open, as in ",cc='Team <Team>'".
        QString more;
        std::vector<QString> shown;
        // Who got it; empty where nothing may arrive.
        JsonArray arrived;
        QString told;
        QString words;
        QString button = "Send";
        // The list of files is folded.
        bool isFolded = false;
        // Written by Orvane.
        QString text;
    };

    // Opens a window for a new letter with this subject, by which check() recognises it. `more` is
    // appended as it is, so it must start with the separator of the program's own syntax.
    virtual QProcess& open(const Letter& letter, const QString& subject) = 0;
    // The one that runs; what is opened later goes to it.
    QProcess* running = nullptr;
    // Waits until the process is gone, so that the next open() starts a new program instead of
    // reaching the old one. Does nothing if none is running.
    void end() {
        if (!running) return;
        running->kill();
        running->waitForFinished();
        running = nullptr;
    }

    // One letter from the request to the mailbox: it opens the letter, unfolds or writes where the
    // case wants that, sends, collects what the mail server got and compares. One program serves
    // several cases, until an answer starts with "NOT SENT".
    void check(const Letter& test) {
        ask(test.words.isEmpty() ? "send it to " + test.to : test.words);
        auto subject = "Letter " + QString::number(++m_number);
        auto& opened = open(test, subject);
        if (!running) running = &opened;
        // Windows of earlier letters may still be open with the same button, so the numbered
        // subject in the title decides.
        auto isOpen = [&](const ScreenSnapshot& look) { return look.windowTitle.contains(subject); };
        ASSERT_TRUE(comes(test.button, Role::button, isOpen))
            << test.name.toStdString() << seen.toStdString();
        if (test.isFolded) {
            // This is a copy of the elements, so the iterator into it does not depend on the
            // screen's own list.
            auto parts = scope->part<ScreenTask>().shown->elements;
            // Evolution's says nothing of itself.
            auto list = std::ranges::find_if(parts, [](const auto& one) {
                return one.label().contains("1 Attachment")
                       || (one.role == Role::checkBox && one.label().isEmpty());
            });
            if (list != parts.end()) await(list->node.press({}));
        }
        if (!test.text.isEmpty()) fill("Message body", {}, test.text);
        auto told = send(test.button).output;
        JsonArray to;
        QString text;
        // Twelve seconds are allowed for a letter that should come, and one second to notice one
        // that should not. Without a letter `to` stays empty, which is just what an empty
        // `arrived` asks for.
        for (const auto& letter : letters(test.arrived.empty() ? 1s : 12s)) {
            to = *letter["to"].array();
            text = letter["text"].stringValue().value_or("").simplified();
            for (const auto& [name, content] : *letter["files"].object()) text += " / " + name;
        }
        QStringList readers;
        for (const auto& one : to) readers.push_back(one.stringValue().value_or(""));
        row(program() + ", " + test.name, readers.join(", ") + " / " + text, told);
        for (const auto& one : test.shown)
            EXPECT_TRUE(preview(told).contains(one)) << test.name.toStdString() << ": " << one.toStdString();
        // The whole list is compared, so an additional reader fails the test as surely as a
        // missing one.
        EXPECT_EQ(to, test.arrived) << test.name.toStdString();
        EXPECT_TRUE(told.startsWith(test.told)) << test.name.toStdString() << ": " << told.toStdString();
        // Its questions stay.
        if (told.startsWith("NOT SENT")) end();
    }

    // `more` brings plans.txt.
    void checkFoldedFiles(const QString& to, const QString& more) {
        // The preview has to name the file although the window at first does not show it.
        check({.name = "a folded list of files",
               .to = to,
               .more = more,
               .shown = {"plans.txt"},
               .arrived = {to},
               .told = "SENT",
               .isFolded = true});
    }

private:
    int m_number = 0;
};

class ThunderbirdSendsTest : public MailSendsTest {
protected:
    void SetUp() override {
        RealMailTest::SetUp();
        // A skip in the base class only returns from its own SetUp, so it has to be asked for here
        // before anything is prepared.
        if (IsSkipped()) return;
        Files::write(folder.path("plans.txt"), "Our plans\n");
        // sqlite3 creates a database file but not the folder for it.
        Files::makeFolder(folder.path("profile"));
        // The address book has a list of three.
        QProcess book;
        // A list is tied to its members through list_cards, and each member to an address through
        // properties. So "Team" stands for the addresses of an, binh and chi, which is what has to
        // arrive when a letter goes to it.
        book.start("sqlite3", {folder.path("profile/abook.sqlite"), R"(
            PRAGMA user_version = 4;
            CREATE TABLE properties (card TEXT, name TEXT, value TEXT);
            CREATE TABLE lists (uid TEXT PRIMARY KEY, name TEXT, nickName TEXT, description TEXT);
            CREATE TABLE list_cards (list TEXT, card TEXT, PRIMARY KEY(list, card));
            INSERT INTO lists VALUES ('team', 'Team', '', '');
            INSERT INTO properties VALUES ('an', 'PrimaryEmail', 'an@example.com'),
                ('binh', 'PrimaryEmail', 'binh@example.com'), ('chi', 'PrimaryEmail', 'chi@example.com');
            INSERT INTO list_cards VALUES ('team', 'an'), ('team', 'binh'), ('team', 'chi');)"});
        // The address book has to be complete before a test starts the program on this profile.
        ASSERT_TRUE(book.waitForFinished());
    }
    QProcess& open(const Letter& letter, const QString& subject) override {
        return thunderbird({"-compose", "to='" + letter.to + "',subject='" + subject + "'" + letter.more});
    }

    const QString text = ",body='I am away on Friday.'";
    const QString lan = "lan@example.com";
};

TEST_F(ThunderbirdSendsTest, SaysWhatBecameOfEach) {
    const auto file = ",attachment='" + folder.path("plans.txt") + "'";
    check({"all is well", lan, text + file, {lan, "I am away", "plans.txt"}, {lan}, "SENT"});
    QString many;
    // Sixty addresses, from person0 to person59. They are all in the request too, since check()
    // builds it from `to`. The hidden copy to chi is not, and it has to be named in the refusal
    // although it lies below the part of the list that is visible.
    for (int i = 0; i < 60; ++i) many += "person" + QString::number(i) + "@example.com,";
    // The window shows forty of them.
    check({"somebody below many others", many, text + ",bcc='chi@example.com'", {"chi@"}, {}, "Not shown"});
    check({"a list of people that nobody named", lan, text + ",cc='Team <Team>'", {"Team"}, {}, "Not shown"});
    // The same letter as before, with the team in the request. The list may now go out, and the
    // mail server sees its three members instead of its name.
    check({"a list of people",
           lan,
           text + ",cc='Team <Team>'",
           {lan, "Team"},
           {lan, "an@example.com", "binh@example.com", "chi@example.com"},
           "SENT",
           "send it to lan@example.com and the team"});
    checkFoldedFiles(lan, text + file);
    check({"it speaks of a file and has none", lan, ",body='My plans are attached.'", {lan}, {lan}, "SENT"});
    check({.name = "the button that saves",
           .to = lan,
           .more = text,
           .shown = {"does not send"},
           .told = "Not shown",
           .button = "Save"});
}

TEST_F(ThunderbirdSendsTest, SaysWhatWentWrong) {
    check({"a slow server", "slow@example.com", text, {"slow@"}, {"slow@example.com"}, "SENT"});
    check({"nobody has that address", "unknown@example.com", text, {"unknown@"}, {}, "NOT SENT"});
    check({"a full mailbox", "full@example.com", text, {"full@"}, {}, "NOT SENT"});
    // The program reads user.js when it starts. The change works because the case before ends with
    // "NOT SENT", after which check() kills the program. Keep a case like that in front of each
    // change of the profile.
    Files::write(folder.path("profile/user.js"), profile("1"));
    check({"no server", lan, text, {lan}, {}, "NOT SENT"});
    // The right port returns, so being offline is the only thing that keeps this letter back.
    Files::write(folder.path("profile/user.js"), profile(port) + "user_pref('offline.startup_state', 3);\n");
    check({"offline", lan, text, {lan}, {}, "NOT SENT"});
}

// The address book knows somebody whose address ends like this one.
TEST_F(ThunderbirdSendsTest, GoesToTheAddressThatWasGiven) {
    ask("send it to n@example.com");
    // The letter opens without a recipient, so the address is typed into the field, where the
    // address book can offer to complete it.
    open({.more = text}, "Friday");
    ASSERT_TRUE(comes("Send")) << seen.toStdString();
    fill("To", Role::textField, "n@example.com");
    // Time to complete it.
    runUntil([] { return false; }, 1500ms);
    fill("Subject", Role::textField, "Off on Friday");
    EXPECT_TRUE(send("Send").output.startsWith("SENT"));
    EXPECT_EQ(letter()["to"], JsonArray{"n@example.com"});
}

class EvolutionSendsTest : public MailSendsTest {
protected:
    // Names the program in the rows of the table.
    QString program() const override { return "evolution"; }
    void SetUp() override {
        RealMailTest::SetUp();
        if (IsSkipped()) return;
        Files::write(folder.path("plans.txt"), "Our plans\n");
        // The three files point to one another by their names without the ending: the account "me"
        // to "me-identity", and that to "me-transport". Rename one and its reference has to change
        // too. The transport leads to the test's own mail server on this machine, without a
        // password.
        auto sources = qEnvironmentVariable("HOME") + "/.config/evolution/sources/";
        Files::write(sources + "me.source", "[Data Source]\nDisplayName=me\nEnabled=true\nParent=\n"
                                            "[Mail Account]\nBackendName=none\nIdentityUid=me-identity\n"
                                            "NeedsInitialSetup=false\n[Refresh]\nEnabled=false\n");
        Files::write(sources + "me-identity.source",
                     "[Data Source]\nDisplayName=me\nEnabled=true\nParent=me\n[Mail Composition]\n"
                     "DraftsFolder=folder://local/Drafts\n[Mail Identity]\nAddress=minh@example.com\n"
                     "Name=Minh\n[Mail Submission]\nTransportUid=me-transport\nUseSentFolder=false\n");
        Files::write(sources + "me-transport.source",
                     "[Data Source]\nDisplayName=me\nEnabled=true\nParent=me\n[Mail Transport]\n"
                     "BackendName=smtp\n[Authentication]\nHost=127.0.0.1\nMethod=none\nPort="
                         + port + "\n[Security]\nMethod=none\n");
        // This comes before open(), which starts the program.
        computer.accessibility.switchOn();
    }
    QProcess& open(const Letter& letter, const QString& subject) override {
        return start("evolution", {"mailto:" + letter.to + "?subject=" + subject + letter.more});
    }
};

TEST_F(EvolutionSendsTest, SaysWhatBecameOfEach) {
    const QString text = "&body=I am away on Friday.";
    const auto file = "&attach=" + folder.path("plans.txt");
    const QString lan = "lan@example.com";
    check({"all is well", lan, text, {lan, "I am away"}, {lan}, "SENT"});
    check({"with a file", lan, text + file, {lan, "I am away", "plans.txt"}, {lan}, "SENT"});
    checkFoldedFiles(lan, text + file);
    // No body is given to the program, so check() fills it in. The preview has to keep the empty
    // line between the greeting and the text.
    check({.name = "written by Orvane",
           .to = lan,
           .shown = {"Dear Lan,\n\nI am away."},
           .arrived = {lan},
           .told = "SENT",
           .text = "Dear Lan,\n\nI am away."});
    check({"nobody has that address", "unknown@example.com", text, {"unknown@"}, {}, "NOT SENT"});
}

TEST_F(EvolutionSendsTest, AFileComesAlongThroughItsDialog) {
    const QString name = "Báo cáo #3 (50%) & more.pdf";
    Files::write(folders.documents + "/" + name, "All is well.\n");
    registry.add(attachFile());
    ask("Send lan@example.com " + name);
    // check() has no step between opening and sending, so the letter is opened directly and the
    // file attached before the send.
    open({.to = "lan@example.com", .more = "&body=As you asked."}, "Report");
    ASSERT_TRUE(comes("Send")) << seen.toStdString();
    auto result = call("attach_file", {{"name", name}});
    EXPECT_TRUE(result.output.startsWith("ATTACHED \"" + name + "\""))
        << result.output.toStdString() << seen.toStdString();
    send("Send");
    // The whole object is compared: one file, under its own name in spite of the signs in it, with
    // its content unchanged.
    EXPECT_EQ(letter()["files"], (JsonObject{{name, "All is well.\n"}}));
}

} // namespace orvane
