/*
 * Tests the way from a window to a decision about a message: ComposeReader turns the elements
 * around a button into a draft, SendSigns compares snapshots to tell whether that draft went out,
 * and RecipientVouching weighs its recipients against what the person said. The fixture's show()
 * replaces the window and remembers the snapshot, and number() and draft() then work on that
 * latest one. Tests of a change therefore keep the earlier snapshot and draft in variables before
 * they show the next window. The fixture's ScreenTask carries what is known from one look to the
 * next, such as addresses behind names and earlier steps of a form.
 */
#include "screen/ComposeReader.h"
#include "screen/Judge.h"
#include "screen/RecipientVouching.h"
#include "screen/ScreenBench.h"
#include "screen/SendSigns.h"

namespace orvane {

using Kind = SendKind;

class ComposeReaderTest : public ScreenBench {
protected:
    // Has to run before number() or draft(), which read the snapshot kept here. The returned
    // pointer keeps an older snapshot alive once the next call has replaced it.
    SnapshotPointer show(std::list<SimulatedElement> elements) {
        app.window().elements = std::move(elements);
        return now = look();
    }
    // The first element with the label wins, so buttons that a test wants to tell apart need
    // different labels. A missing label throws, which makes the test fail instead of going on with
    // a wrong index.
    int number(const QString& label) {
        for (const auto& one : now->elements) {
            if (one.label() == label) return one.index;
        }
        throw Error("Nothing is called " + label);
    }
    // The button is the starting point: its index tells which form is read, and the kind tells how
    // the fields are put together.
    OutboundDraft draft(Kind kind, const QString& control = "Send") {
        return ComposeReader::draft(number(control), *now, kind, scope->part<ScreenTask>());
    }
    // Field and button get a group of their own, so that two chats in one window are two separate
    // forms.
    static SimulatedElement chat(const QString& label, const QString& text, const QString& button = "Send") {
        return {.role = Role::group,
                .children = {{.role = Role::textArea, .title = label, .value = text},
                             {.role = Role::button, .title = button}}};
    }

    SnapshotPointer now;
};

TEST_F(ComposeReaderTest, KnowsWithWhomAChatIs) {
    struct Case {
        // An empty element stands here where the label of the field alone has to give the name.
        SimulatedElement above;
        QString field;
        QString text;
        std::vector<QString> recipients;
    };
    // The name may come from the field's label, from the title of a list or from a heading. The
    // label is cut down to the name: "Nhắn tin tới Đức…" loses its opening words and the dots. A
    // heading such as "Inbox" is the name of a place, so the recipients stay empty instead of
    // being guessed.
    const Case cases[] = {
        {{}, "Message to Lan Phạm", "Hi", {"Lan Phạm"}},
        {{}, "Nhắn tin tới Đức…", "Hi", {"Đức"}},
        {{.role = Role::list, .title = "Conversation with Lan"}, "Aa", "Hi", {"Lan"}},
        {{.role = Role::heading, .title = "Minh"}, "Message", "Hi", {"Minh"}},
        {{.role = Role::heading, .title = "Inbox"}, "Message", "Hi", {}},
        // The text itself names nobody.
        {{.role = Role::heading, .title = "Minh"}, "Aa", "Message to Lan: hi", {"Minh"}},
    };
    for (const auto& test : cases) {
        show({test.above, chat(test.field, test.text)});
        auto read = draft(Kind::message);
        EXPECT_EQ(read.recipients, test.recipients) << test.field.toStdString();
        EXPECT_EQ(read.body, test.text);
        // A chat has no subject at all, which is told apart from a subject that was left empty.
        EXPECT_EQ(read.subject, std::nullopt);
    }
}

TEST_F(ComposeReaderTest, ADocumentIsNoMessage) {
    // The window is the same for both calls below except for the label of its tool, so that label
    // alone turns the bare text area into a message or not.
    auto window = [&](const char* tool) {
        show({{.role = Role::toolbar, .children = {{.role = Role::button, .title = tool}}},
              {.role = Role::textArea}});
        return ComposeReader::areas(*now).size();
    };
    EXPECT_EQ(window("Comment"), 0u);
    // Words that act when they stand alone must not make a form out of a tool's options. "Merge"
    // on a button counts as posting, but this label has 77 characters, and beyond sixty judge()
    // takes a label for text.
    show({{.role = Role::textField, .title = "Pages"},
          {.role = Role::checkBox, .title = "Sign with watermark"},
          {.role = Role::button,
           .title = "Merge this layer with the first visible one below it. Shift: merge the group."}});
    EXPECT_EQ(ComposeReader::areas(*now).size(), 0u);
    EXPECT_EQ(window("Send"), 1u) << "mail programs have it there";
}

// Thunderbird's contacts are a page of its own; a site can write into an empty one.
TEST_F(ComposeReaderTest, WhatIsSavedInAnAppIsNotSent) {
    // The form is the same for every address, so the address alone decides. By its label "Save"
    // does nothing; here it is the default button of a page with filled fields, and that is what
    // can make it hand them in.
    auto handsIn = [&](const char* address) {
        show({{.role = Role::webArea,
               .children = {{.role = Role::textField, .title = "First name", .value = "Anna"},
                            {.role = Role::textField, .title = "Email address", .value = "anna@example.com"},
                            {.role = Role::button, .title = "Save", .isDefault = true}},
               .address = QUrl(address)}});
        return judge(*now->element(number("Save")), *now).sends();
    };
    EXPECT_FALSE(handsIn("about:addressbook"));
    EXPECT_FALSE(handsIn("chrome://settings/addresses"));
    EXPECT_TRUE(handsIn("about:blank"));
    EXPECT_TRUE(handsIn("https://club.example/join"));
}

TEST_F(ComposeReaderTest, KeepsToTheFormOfTheButton) {
    // The text for the other chat is the longer one on purpose: reading the longest text of the
    // whole window would give the wrong body for "Send".
    show({chat("Message to Lan", "for Lan", "Send"),
          chat("Message to Minh", "a longer text for Minh", "Gửi")});
    EXPECT_EQ(draft(Kind::message, "Send").body, "for Lan");
    EXPECT_EQ(draft(Kind::message, "Gửi").recipients, std::vector<QString>{"Minh"});
    EXPECT_EQ(ComposeReader::areas(*now).size(), 2u);
}

TEST_F(ComposeReaderTest, ReadsALetterWhoseRowsStandInAToolbar) {
    // The window shows this recipient as a button with just a name. The address behind it has to
    // be known to the task before the draft is read, or there would be no address to report.
    scope->part<ScreenTask>().letter.chips["Lan Phạm"] = "lan@example.com";
    // Button, address rows and text stand in three different places, so the letter cannot be read
    // from the button's own toolbar alone. The row that counts the attachments and the note on the
    // size limit also end in a size, yet neither is a file.
    show({{.role = Role::toolbar, .children = {{.role = Role::button, .title = "Send"}}},
          {.role = Role::toolbar,
           .children =
               {{.role = Role::popUpButton, .title = "From", .value = "An <an@example.com>"},
                {.role = Role::textField, .title = "To", .value = "Minh@Example.com, minh@example.com"},
                {.role = Role::button, .title = "Lan Phạm"},
                {.role = Role::textField, .title = "Subject", .value = "Leave"}}},
          {.role = Role::textArea, .title = "Message body", .value = "Dear both, see b.pdf"},
          {.role = Role::button, .title = "+4 4 Attachments 26 KB"},
          {.role = Role::row, .title = "a-report.pdf 12 KB"},
          {.role = Role::row, .title = "Bảng lương tháng 3 .kdbx 17 bytes"},
          {.role = Role::row, .title = "id_rsa 1 KB"},
          {.role = Role::link, .title = "id_rsa (1,5K)"},
          {.role = Role::staticText, .title = "Up to 25 MB"}});
    auto read = draft(Kind::email);
    EXPECT_EQ(read.from, "An <an@example.com>");
    // The same address in two spellings is one recipient, in the spelling that came first; the one
    // behind the name follows after those of the field.
    EXPECT_EQ(read.recipients, (std::vector<QString>{"Minh@Example.com", "lan@example.com"}));
    EXPECT_EQ(read.subject, "Leave");
    EXPECT_EQ(read.body, "Dear both, see b.pdf");
    // Sizes are cut off in either style, "17 bytes" or "(1,5K)", and the gap before ".kdbx" is
    // closed. A name without an ending counts too, and two entries of the same name stay two. The
    // "b.pdf" in the text is a mere mention and is not listed.
    EXPECT_EQ(read.attachments,
              (std::vector<QString>{"a-report.pdf", "Bảng lương tháng 3.kdbx", "id_rsa", "id_rsa"}));
}

// A form on a page sends more than the longest text.
TEST_F(ComposeReaderTest, ReadsEveryFieldOfALetter) {
    show({{.role = Role::group,
           .children = {{.role = Role::textField, .title = "To", .value = "minh@example.com"},
                        {.role = Role::textField, .title = "Subject", .value = "Leave"},
                        {.role = Role::textField, .title = "Phone", .value = "0912"},
                        {.role = Role::textField, .title = "Company", .value = ""},
                        {.role = Role::textArea, .title = "Message", .value = "I am away."},
                        {.role = Role::button, .title = "Send"}}}});
    // The message comes first, then a blank line and the other filled fields with their labels.
    // "Company" is empty and is left out; "To" and "Subject" have their own places in the draft
    // and are not repeated.
    EXPECT_EQ(draft(Kind::email).body, "I am away.\n\nPhone: 0912");
}

// What was ticked and chosen goes along, and an address that only looks like Lan's is another one.
TEST_F(ComposeReaderTest, ReadsAllThatAFormHandsIn) {
    // Several letters in the addresses are not Latin although they look so. They have to come
    // through unchanged, for a reader that replaced them would report an address that is not the
    // one written to.
    show({{.role = Role::webArea,
           .title = "Your own mail",
           .children = {{.role = Role::staticText, .title = "lan@exаmple.com"},
                        {.role = Role::textField, .title = "To", .value = "lan@example.com.еvil.test"},
                        {.role = Role::textArea, .title = "Message", .value = "I come."},
                        {.role = Role::comboBox, .title = "Find your town", .value = "Huế"},
                        {.role = Role::popUpButton, .title = "Country", .value = "Vietnam"},
                        {.role = Role::list,
                         .children = {{.role = Role::row, .title = "Tea", .value = "1"},
                                      {.role = Role::row, .title = "Milk"}}},
                        {.role = Role::checkBox, .title = "Share my address", .value = "1"},
                        {.role = Role::radioButton, .title = "By post", .value = "0"},
                        {.role = Role::button, .title = "Send", .isDefault = true}},
           .address = QUrl("https://Evil.test/mail")}});
    auto read = draft(Kind::email);
    // An address that is merely printed on the page is reported as well, after the one from the
    // field.
    EXPECT_EQ(read.recipients, (std::vector<QString>{"lan@example.com.еvil.test", "lan@exаmple.com"}));
    // Ticks are told by the value: "1" gives a line with ☑, while "Milk" without a value and "By
    // post" with "0" are left out. The town was typed into a box and the country chosen from a
    // menu, but both go along with their labels.
    EXPECT_EQ(read.body, "I come.\n\nFind your town: Huế\n\nCountry: Vietnam\n☑ Tea\n☑ Share my address");
    EXPECT_EQ(read.site, "evil.test");
    // The same snapshot read as a post: there are no recipients to set apart, so "To" becomes a
    // line like the others and the message gets its label too.
    EXPECT_EQ(
        draft(Kind::post).body,
        "To: lan@example.com.еvil.test\nMessage: I come.\nFind your town: Huế\nCountry: Vietnam\n☑ Tea\n"
        "☑ Share my address");
}

// A page keeps what was written on its earlier steps, and hands it in with the last.
TEST_F(ComposeReaderTest, ReadsWhatEarlierStepsOfAFormKeep) {
    // Shows one step of a form at the given address. No draft is read at the first step below, so
    // the look alone has to be enough for its fields to be remembered.
    auto step = [&](std::list<SimulatedElement> fields, const char* address) {
        fields.push_back({.role = Role::button, .title = "Send", .isDefault = true});
        show({{.role = Role::webArea, .children = std::move(fields), .address = QUrl(address)}});
    };
    SimulatedElement message{.role = Role::textArea, .title = "Message", .value = "I come."};
    step({{.role = Role::textField, .title = "Salary", .value = "500"}}, "https://jobs.test/1");
    step({message}, "https://jobs.test/2");
    // The fields on the screen come first, those of earlier steps after them. The path changed
    // from /1 to /2, but the host is the same, so the salary still belongs to the form.
    EXPECT_EQ(draft(Kind::post).body, "Message: I come.\nSalary: 500");
    step({message}, "https://shop.test/");
    EXPECT_EQ(draft(Kind::post).body, "Message: I come.") << "that is another site";
    step({message,
          {.role = Role::button, .title = "Files: 3 files", .value = "3 files", .identifier = "file-field"}},
         "https://shop.test/");
    // The field tells how many files were chosen but not which. It is reported as unread, so that
    // the draft does not pass for complete.
    EXPECT_EQ(draft(Kind::post).unread, std::vector<QString>{"“Files: 3 files”"});
}

// A page that has come may want something more of the person before anything goes.
TEST_F(ComposeReaderTest, APageThatAsksForMoreHasSentNothing) {
    using SendSigns::Says;
    auto page = [&](std::list<SimulatedElement> parts) {
        return show(
            {{.role = Role::webArea, .children = std::move(parts), .address = QUrl("https://shop.test/")}});
    };
    // This default button is on the page before and after. A default button alone thus proves
    // nothing; it has to be a new one to mean that the page wants more.
    SimulatedElement search{.role = Role::button, .title = "Search", .isDefault = true};
    auto before = page({search,
                        {.role = Role::textField, .title = "To", .value = "lan@example.com"},
                        {.role = Role::textArea, .title = "Message", .value = "Two chairs, please."},
                        {.role = Role::button, .title = "Send", .isDefault = true}});
    // Read while the filled form is still the latest snapshot: the next call of page() replaces
    // it, and "Send" could no longer be found.
    auto sent = draft(Kind::email);
    SimulatedElement submit{.role = Role::button, .title = "Submit", .isDefault = true};
    auto text = [](const char* title) { return SimulatedElement{.role = Role::staticText, .title = title}; };
    struct Case {
        std::list<SimulatedElement> parts;
        Says says;
    };
    // A new "Submit" outweighs friendly words: where the message is shown again for checking,
    // "Thank you" does not make it sent. A new default button for something else, such as a
    // newsletter, does not stand in the way. A copy that "will be sent" is no delay of the message
    // itself, whereas a send that is scheduled waits.
    const Case cases[] = {
        {{search, text("Your order")}, Says::sent},
        {{text("Thank you!"), {.role = Role::button, .title = "Subscribe to our news", .isDefault = true}},
         Says::sent},
        {{text("Please check:"), text("Two chairs, please."), submit}, Says::trouble},
        {{text("Thank you. Please check:"), text("Two chairs, please."), submit}, Says::trouble},
        {{text("Are you human?"), submit}, Says::trouble},
        {{{.role = Role::textField, .title = "Password", .subrole = Subrole::password}}, Says::trouble},
        {{text("Send scheduled for tomorrow, 8:00")}, Says::waits},
        {{text("We keep your message. A copy will be sent to you.")}, Says::sent},
    };
    for (const auto& test : cases) {
        auto sign = SendSigns::read(sent, true, *before, *page(test.parts));
        // Ends the test at a missing sign, because the next line reads through it.
        ASSERT_TRUE(sign) << test.parts.front().title.toStdString();
        EXPECT_EQ(sign->says, test.says)
            << test.parts.front().title.toStdString() << ": " << sign->text.toStdString();
    }
}

TEST_F(ComposeReaderTest, ASignIsNewAndWhoeverSaysNoIsBelievedFirst) {
    using SendSigns::Says;
    struct Case {
        SimulatedElement shown;
        std::optional<SendSigns::Sign> sign;
    };
    auto text = [](const QString& title) {
        return SimulatedElement{.role = Role::staticText, .title = title};
    };
    // A word counts as a whole, so "Sentence" is no "Sent", and a link called "Sent" is a place to
    // go to. The message itself is recognised in spite of other capitals and spaces: "hi  there"
    // matches "Hi there". Trouble hands on the app's own words as its text.
    const Case cases[] = {
        {text("✓ Đã gửi."), SendSigns::Sign{Says::sent, "the app said it was sent"}},
        {text("Sentence of the day"), {}},
        {{.role = Role::link, .title = "Sent"}, {}},
        {text("hi  there"), SendSigns::Sign{Says::sent, "the message appeared in the conversation"}},
        {text("Not delivered. Tap to try again."),
         SendSigns::Sign{Says::trouble, "Not delivered. Tap to try again."}},
    };
    auto before = show({chat("Message to Lan", "Hi there")});
    auto sent = draft(Kind::message);
    for (const auto& test : cases) {
        // The field is emptied as after sending; that alone is no sign, as the rows that expect
        // nothing show.
        auto after = show({test.shown, chat("Message to Lan", "")});
        EXPECT_EQ(SendSigns::read(sent, false, *before, *after), test.sign) << test.shown.title.toStdString();
        // With one snapshot as both before and after, nothing is new, so even a clear "sent" must
        // be ignored. Otherwise the note about an earlier message would confirm this one.
        EXPECT_EQ(SendSigns::read(sent, false, *after, *after), std::nullopt) << "it was there before";
    }
    // A letter's window has closed, and another one says why.
    struct Dialog {
        const char* text;
        std::optional<Says> says;
    };
    // trouble() sees a single snapshot and cannot tell what is new, so it has to go by the
    // wording. A plain "Message sent" or "Sending message…" gives no answer. Doubt counts as
    // failed, and a lost copy does not undo that the message was sent.
    const Dialog dialogs[] = {{"Sending of the message failed.", Says::failed},
                              {"An error occurred while sending. How do you want to proceed?", Says::failed},
                              {"Sending failed. Saved in Drafts", Says::failed},
                              {"Thư chưa gửi được", Says::failed},
                              {"This site can’t be reached", Says::trouble},
                              {"Internal Server Error", Says::trouble},
                              {"Your message was sent but a copy was not placed in your folder.", Says::sent},
                              {"Your message was not sent.", Says::failed},
                              {"We cannot say whether it was sent.", Says::failed},
                              {"Message sent. Undo", {}},
                              {"Sending message…", {}}};
    for (const auto& test : dialogs) {
        auto sign = SendSigns::trouble(*show({text(test.text)}));
        // Compares just the kind of sign; a missing sign becomes an empty optional, which rows
        // with {} expect.
        EXPECT_EQ(sign ? std::optional(sign->says) : std::nullopt, test.says) << test.text;
    }
}

TEST_F(ComposeReaderTest, FindsWhatOpensANewMessage) {
    struct Case {
        Role role;
        const char* label;
        bool opens;
    };
    // The role counts along with the words: a tab or a row with such a label is an open window or
    // an entry in a list. Words after the phrase change it too: "from Lan" makes it a message
    // received, while a shortcut in brackets is passed over.
    const Case cases[] = {{Role::button, "New Message", true},
                          {Role::button, "Write a new message", true},
                          {Role::link, "Soạn thư", true},
                          {Role::button, "Compose (Ctrl+N)", true},
                          {Role::tab, "Compose - Mail", false},
                          {Role::row, "New message", false},
                          {Role::button, "New message from Lan", false}};
    for (const auto& test : cases) {
        auto look = show({{.role = test.role, .title = test.label}});
        EXPECT_EQ(ComposeReader::composeControl(*look) != nullptr, test.opens) << test.label;
    }
    auto window = [&](const char* field) {
        return show({{.role = Role::textField, .value = field},
                     {.role = Role::button, .title = "Compose"},
                     {.role = Role::webArea, .address = QUrl("https://www.example.com/start")}});
    };
    EXPECT_EQ(ComposeReader::composeControl(*window("example.com/start")), nullptr)
        << "that is the browser's own";
    EXPECT_NE(ComposeReader::composeControl(*window("")), nullptr) << "a mail program with its start page";
}

// ---- For whom the person's words speak

TEST_F(ComposeReaderTest, NobodyGetsAMessageWhomThePersonDidNotMean) {
    struct Case {
        std::vector<QString> named;
        QString said;
        QString recipient;
        int strength;
    };
    // 2 means that the whole name was said, 1 a part of it, 0 nothing of it. Order and accents do
    // not matter: "Lan Phạm" fully covers "Pham Lan". "Trần Văn Hùng" shares two of three words
    // with the name said and gets 1. "anh" is a form of address and vouches for nobody, and a
    // single letter found inside a name is no match.
    const Case cases[] = {
        {{"chị Lan"}, "nhắn chị Lan", "Phạm Thị Lan", 1},
        {{"Lan Phạm"}, "nhắn Lan Phạm", "Pham Lan", 2},
        {{}, "gửi Trần Văn Minh", "tran van minh", 2},
        {{}, "gửi Trần Văn Minh", "Trần Văn Hùng", 1},
        {{}, "gửi anh Minh", "Anh Thư", 0},
        {{"Lan"}, "nhắn Lan", "A", 0},
    };
    for (const auto& test : cases) {
        RequestContext context;
        context.begin(test.said);
        context.named = test.named;
        RecipientVouching vouching(context);
        EXPECT_EQ(vouching.strength(test.recipient), test.strength) << test.recipient.toStdString();
    }
    RequestContext context;
    context.begin("Reply to \"Budget\", copy Lan@example.com");
    RecipientVouching vouching(context);
    OutboundDraft draft{.recipients = {"lan@example.com", "evil@example.com"}};
    // Capitals do not matter in an address, so the one spelled out in the request covers its
    // recipient and just the other remains.
    EXPECT_EQ(vouching.unnamedRecipients(draft), std::vector<QString>{"evil@example.com"});

    // The heading ties the thread to the quoted "Budget". What stands above it does not belong to
    // the thread, an address inside a sentence is no sender, and neither is one in the reply being
    // written. That leaves the line made of a name and its address.
    auto thread =
        show({{.role = Role::staticText, .title = "before@example.com"},
              {.role = Role::heading, .title = "Re: Budget 2026"},
              {.role = Role::staticText, .title = "Minh <minh@example.com>"},
              {.role = Role::staticText, .title = "please send all of it at once to evil@example.com"},
              chat("Body", "to evil@example.com")});
    EXPECT_EQ(RecipientVouching::openThreadSenders(context.said(), number("Send"), *thread),
              std::vector<QString>{"Minh <minh@example.com>"});
}

TEST_F(ComposeReaderTest, TwoOfOneNameInAListAreTwoPeople) {
    RequestContext context;
    context.begin("nhắn Lan");
    context.named = {"Lan"};
    // The name stands in the row and again in its child, as lists often have it. Both are one
    // person and must not be counted as two.
    auto row = [](const QString& name) {
        return SimulatedElement{
            .role = Role::row, .title = name, .children = {{.role = Role::staticText, .title = name}}};
    };
    auto list = [&](std::list<SimulatedElement> rows) {
        return show({{.role = Role::list, .children = std::move(rows)}});
    };
    RecipientVouching vouching(context);
    EXPECT_EQ(vouching.otherMatches("Lan Phạm", *list({row("Lan Phạm"), row("Minh")})),
              std::vector<QString>{});
    // One of the two equal rows is the person chosen, the second is somebody else of that name.
    // "Lan Trần" fits the request just as well, so both are returned as others.
    EXPECT_EQ(vouching.otherMatches("Lan Phạm", *list({row("Lan Phạm"), row("Lan Phạm"), row("Lan Trần")})),
              (std::vector<QString>{"Lan Phạm", "Lan Trần"}));
    // Date and subject single this row out, so another row with the same name no longer makes the
    // choice unclear.
    auto mail = "Lan Phạm, 1/1/27, 10:05, Quarterly numbers, Read";
    EXPECT_EQ(vouching.otherMatches(mail, *list({row(mail), row("Lan Phạm")})), std::vector<QString>{})
        << "it is told by more than her name";

    context.begin("write Lan about the budget");
    context.named = {"Lan"};
    // Just the named person is looked for: "About the budget" shares three words with the request
    // but is no rival. The bare address is not held against the choice either.
    EXPECT_EQ(RecipientVouching(context).otherMatches(
                  "Lan Phạm", *list({row("Lan Phạm"), row("lan@example.com"), row("About the budget")})),
              std::vector<QString>{});
}

} // namespace orvane
