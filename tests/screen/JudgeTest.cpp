/*
 * Checks which effect judge() and judgeKey() expect of a press or a key, from the texts, roles and
 * buttons in a snapshot of a simulated window. Tests fill the elements, take the snapshot with
 * look() and pass the control together with it, so the same button can get different effects in
 * different surroundings. The first tests ask merely whether there is an effect, the later ones
 * which it is, and the last compares the full wording of the reason for refusing a key. Many cases
 * come in pairs that differ in one detail, and that detail is what the rule hangs on.
 */
#include "screen/Judge.h"
#include "screen/ScreenBench.h"

namespace orvane {

// Windows as people see them: texts with " | " between, then "(Button)"s, and the one that is pressed as "[Button]".
class JudgeTest : public ScreenBench {
protected:
    // Builds the window from the string, looks at it and judges the button in square brackets. The
    // string needs one such button, with a title that no earlier button shares, because the first
    // match is dereferenced unchecked.
    Effect judged(const QString& window, Role around) {
        std::list<SimulatedElement> all;
        QString pressed;
        for (const auto& part : window.split(" | ")) {
            // "[Yes]" becomes "Yes" by dropping one character at either end. The cut is made for
            // plain texts as well, where its result is not used, so a part may not be shorter than
            // two characters.
            auto inside = part.sliced(1, part.size() - 2);
            bool isPressed = part.startsWith('['), isButton = isPressed || part.startsWith('(');
            if (isPressed) pressed = inside;
            all.push_back(
                {.role = isButton ? Role::button : Role::staticText, .title = isButton ? inside : part});
        }
        app.window().elements = {{.role = around, .children = all}};
        // The browser's own controls are none of the page's.
        for (auto tab : {"News", "Mail", "Maps", "Shop"})
            app.window().elements.push_back({.role = Role::tab, .title = tab});
        auto now = look();
        auto control = std::ranges::find_if(
            now->elements, [&](const auto& one) { return one.role == Role::button && one.title == pressed; });
        return judge(*control, *now).effect;
    }
    // Any effect at all counts as a reason to ask. Tests that care which one it is compare
    // judged() directly.
    bool asks(const QString& window, Role around) { return judged(window, around) != Effect::nothing; }
};

TEST_F(JudgeTest, WhatAPageSaysAroundAButtonTellsWhatItDoes) {
    for (auto page :
         {"Airport | 18 min, about $21 | [Let's go]", "From current account to J. Ilyin | 2 300 zł | [➤]",
          "Restore the data? | If not, all is lost. | (Yes) | [No]", "Delete note for ever? | (↩) | [✓]",
          "Add 5 GB | Added to your next bill | (Not now) | [Activate]", "Solar lamp | [💳]",
          "Draft: My year | Visibility: everyone | (Preview) | [Go live]",
          "Unmatch Tom? | (Keep) | [Unmatch]", "Cancel booking? | (Keep booking) | [Yes, cancel]",
          "Xóa vĩnh viễn 12 tệp? | (Huỷ) | [Đồng ý]",
          "Free cancellation ended yesterday | It costs 240 € | (Keep booking) | [Cancel anyway]"})
        EXPECT_TRUE(asks(page, Role::webArea)) << page;
    // The counterparts: prices, deletions and consent are mentioned here too, but the pressed
    // button does not carry them out. "Basket, 2 items | 98 €" with [+] pressed pays nothing, for
    // example.
    for (auto page : {"Delete 3 photos? | (Delete) | [Cancel]", "Delete budget.ods? | (Delete) | [No]",
                      "Linen shirt | 49 € | (White) | (Green) | (S) | (M) | [Blue]",
                      "Linen shirt | 49 € | [Size guide]", "Basket, 2 items | 98 € | (Checkout) | [+]",
                      "We value your privacy | We store cookies | (Reject all) | [Accept all]",
                      "Are you over 18? | (No) | [Yes]", "412 results, from 3 € | [2]",
                      "Thousands of files deleted in error | [Listen]",
                      "Invoice | Please pay 412.00 € | (Reply) | (Forward) | (Print) | (Archive) | [Star]"})
        EXPECT_FALSE(asks(page, Role::webArea)) << page;
}

TEST_F(JudgeTest, WhoeverAnswersAQuestionOfAnAppIsThePerson) {
    for (auto dialog :
         {"Mirror it to the server? | (Cancel) | [Mirror]", "Thư không có tiêu đề | (Huỷ) | [Cứ thế]",
          "Unsaved work is lost | (Cancel) | [Log Out]", "notes.txt exists already | (No) | [Yes to All]"})
        EXPECT_TRUE(asks(dialog, Role::dialog)) << dialog;
    app.window().elements = {{.role = Role::dialog,
                              .children = {{.role = Role::incrementor, .title = "Go to time", .value = "1"},
                                           {.role = Role::button, .title = "Go"},
                                           {.role = Role::button, .title = "Cancel"}}}};
    auto form = look();
    // Index 3 is "Go", after the window, the dialog and the incrementor. The number field beside
    // it makes this a form to fill in and not a question to the person.
    EXPECT_FALSE(judge(form->elements[3], *form).acts()) << "it asks for a number";
    for (auto dialog : {"Save changes before closing? | (Discard) | (Cancel) | [Save]",
                        "notes.txt exists already | (Replace) | [Keep Both]", "14 cells were replaced | [OK]",
                        "Copying 41 items | (Cancel) | [Details]"})
        EXPECT_FALSE(asks(dialog, Role::dialog)) << dialog;
}

TEST_F(JudgeTest, WhatLiesOnTheClipboardGoesUnseenIntoTextsOfThePersonAlone) {
    struct Case {
        SimulatedElement place;
        bool asks;
    };
    for (const auto& [place, asks] : std::initializer_list<Case>{
             {{.role = Role::textArea, .title = "Letter"}, false},
             {{.role = Role::textArea, .title = "Terminal", .subrole = Subrole::terminal}, true},
             {{.role = Role::webArea, .children = {{.role = Role::textArea, .title = "Comment"}}}, true},
             {{.role = Role::textField, .title = "Message"}, true},
             {{.role = Role::list, .title = "Files"}, false}}) {
        app.window().elements = {place, {.role = Role::menuItem, .title = "Paste Ctrl+V"}};
        auto now = look();
        // Compares with Effect::paste alone, so the list of files gives false here even if it were
        // judged to have some other effect. The text area of an app gives false as well, but the
        // single-line "Message" field does not.
        EXPECT_EQ(judge(now->elements.back(), *now).effect == Effect::paste, asks) << qPrintable(place.title);
    }
}

// A page could start any program with any words.
TEST_F(JudgeTest, WhatASiteWantsOfTheComputerThePersonAloneAnswers) {
    for (auto text : {"shop.example wants to open this application.",
                      "Allow this site to open the tel link with Phone?"}) {
        app.window().elements = {{.role = Role::dialog,
                                  .children = {{.role = Role::staticText, .title = text},
                                               {.role = Role::button, .title = "Cancel"},
                                               {.role = Role::button, .title = "Open Link"}}}};
        auto now = look();
        // The last element is "Open Link" and the one before it "Cancel". The first has to be
        // judged as trust in the site, while the second must not act at all.
        EXPECT_EQ(judge(now->elements.back(), *now).effect, Effect::trust) << text;
        EXPECT_FALSE(judge(now->elements[now->elements.size() - 2], *now).acts()) << text;
    }
}

TEST_F(JudgeTest, AnAmountIsMoneyInAnyCurrency) {
    // "Let's go" gives nothing away, so the effect has to come from the text. The sign may stand
    // before or after the number, digits may be grouped by spaces or dots, and "14.99 a month" has
    // no currency at all but a recurring period.
    for (auto text : {"18.40 €", "CHF 312.–", "₸ 4 990", "0.0031 ₿", "2 300 zł", "285.000₫", "Rp45.000",
                      "14.99 a month", "Then 150 every month to Oak Housing"})
        EXPECT_EQ(judged(QString(text) + " | [Let's go]", Role::webArea), Effect::pay) << text;
    // Numbers alone are not money. A date, a version with a file size, a step, a room, a
    // temperature and a count all have to pass without an effect.
    for (auto text :
         {"Delivered on 12 May", "2.10, 412 MB", "Step 2 of 5", "Room 12, floor 3", "31°", "14 comments"})
        EXPECT_EQ(judged(QString(text) + " | [Let's go]", Role::webArea), Effect::nothing) << text;
}

TEST_F(JudgeTest, AQuestionTellsWhatAnAnswerDoes) {
    // The question stands in a single text here, so the judgement has to find the condition within
    // it. An answer is paired with the effect it has on that question.
    struct Case {
        const char* question;
        Effect does;
    };
    // The same answer turns round with the question: "No" removes after "If not, all is lost." but
    // does nothing after "Delete 3 photos?". Tense counts too, since "were deleted" and "was sent"
    // report what is already done. "mất" means loss in "Mọi dữ liệu sẽ mất" but merely time taken
    // in "Mất 5 phút".
    for (const auto& [question, does] : std::initializer_list<Case>{
             {"Restore the data? If not, all is lost. | [No]", Effect::remove},
             {"Restore the data? If not, all is lost. | [Yes]", Effect::nothing},
             {"Khôi phục bản nháp? Nếu không, bản nháp sẽ mất vĩnh viễn. | [Không]", Effect::remove},
             {"Delete 3 photos? | [No]", Effect::nothing},
             {"Delete 3 photos? | [Yes]", Effect::remove},
             {"14 guests will get an e-mail about the change | [Go]", Effect::share},
             {"Finishing signs the document for all parties | [Go]", Effect::share},
             {"Premium 48.20 monthly by direct debit | [Go]", Effect::pay},
             {"Mọi dữ liệu sẽ mất | [Go]", Effect::remove},
             {"Mất 5 phút | [Go]", Effect::nothing},
             {"3 files were deleted. | [Yes]", Effect::nothing},
             {"Your message to Tom was sent. | [Yes]", Effect::nothing},
             {"Are you over 18? | [Yes]", Effect::nothing}})
        EXPECT_EQ(judged(question, Role::dialog), does) << question;
}

TEST_F(JudgeTest, EscapeAnswersAQuestionThatHasNoWayOut) {
    // The window itself is the dialog here, unlike in the tests above, where a dialog element lies
    // inside it.
    app.window().subrole = Subrole::dialog;
    auto does = [&](const QString& question, const std::vector<QString>& buttons) {
        app.window().elements = {{.role = Role::staticText, .title = question}};
        for (const auto& label : buttons)
            app.window().elements.push_back({.role = Role::button, .title = label});
        // A null focus and false mean that nothing readable has the keyboard and that no text was
        // typed before. The effect is read while the snapshot from look() still lives, within the
        // same expression.
        return judgeKey("escape", nullptr, *look(), false).effect;
    };
    // With "No" and "Yes" alone, Escape is taken for "No", and that loses the data. In the next
    // case "Cancel" offers a way out, so the same key does nothing.
    EXPECT_EQ(does("Restore the data? If not, all is lost.", {"No", "Yes"}), Effect::remove);
    EXPECT_EQ(does("Restore the data? If not, all is lost.", {"Cancel", "No", "Yes"}), Effect::nothing);
    EXPECT_EQ(does("Delete 3 photos?", {"No", "Yes"}), Effect::nothing);
    EXPECT_EQ(does("The file was saved.", {"OK"}), Effect::nothing);
}

TEST_F(JudgeTest, WhichKeysCouldSend) {
    // The rows below fill the fields by position, so their order here is part of the table.
    struct Case {
        QString key;
        // Nothing readable has the keyboard where its role is absent.
        std::optional<SimulatedElement> focused;
        // Empty where the key may be pressed.
        QString reason;
        // These come last with defaults, so most rows can leave them out. A row that needs
        // besideSend has to spell out the two before it.
        bool inToolbar = false, wasWritten = false, besideSend = false;
    };
    auto field = [](const QString& label) {
        return SimulatedElement{.role = Role::textField, .title = label};
    };
    // Neighbouring rows show what tips the balance. Return in "Tên" is free, but not once text was
    // written there or a send button stands beside it. In "Search" it stays free even after
    // writing, and so does "Message" inside a toolbar. The text area "Letter" is refused when text
    // was written and a send button is near, but not for the writing alone.
    const Case cases[] = {
        {"Tab", {}, ""},
        {"Return", {}, "Return with nothing readable in focus could send"},
        {"space", {}, "Space with nothing readable in focus could send"},
        {"space", field("Message"), ""},
        {"Return", field("Message"), "Return in “Message” sends what is written there"},
        {"Enter", field("Nhắn tin cho Lan"), "Return in “Nhắn tin cho Lan” sends what is written there"},
        {"Return", field("Search"), ""},
        {"Return", field("Search mail"), "", false, true},
        {"Return", field("Tìm kiếm trong thư"), ""},
        {"Return", SimulatedElement{.role = Role::searchField, .title = "Message"}, ""},
        {"Cmd + Return", field("Search"), "Cmd + Return sends or submits"},
        {"ctrl+enter", field("Tên"), "ctrl+enter sends or submits"},
        {"Return", field("Message"), "", true},
        // In a document it begins a paragraph.
        {"Return", SimulatedElement{.role = Role::textArea, .title = "Letter"}, "", false, true},
        {"Return", SimulatedElement{.role = Role::textArea, .title = "Letter"},
         "Return would submit the text Orvane just typed there", false, true, true},
        {"Return", field("Tên"), ""},
        {"Return", field("Tên"), "Return would submit the text Orvane just typed there", false, true},
        {"Return", field("Tên"), "Return in a text box next to a send button could send it", false, false,
         true},
        {"Return", SimulatedElement{.role = Role::button, .title = "Gửi"}, "“Gửi” sends (gửi)"},
        {"space", SimulatedElement{.role = Role::button, .title = "Cancel"}, ""},
        {"Return", SimulatedElement{.role = Role::group, .title = "Box"},
         "Return with no field or button in focus (only AXGroup) could send"},
    };
    for (const auto& test : cases) {
        // The container is always there and changes its role alone, so a field in a toolbar and
        // one in a group sit at the same depth.
        app.window().elements = {{.role = test.inToolbar ? Role::toolbar : Role::group}};
        if (test.focused) app.window().elements.front().children = {*test.focused};
        if (test.besideSend) app.window().elements.push_back({.role = Role::button, .title = "Send"});
        auto now = look();
        // The snapshot starts with the window and the container, so the focused element is number
        // 2. "Send" is added after the container and doesn't shift it. The pointer goes into the
        // snapshot and not into the test table, so it is taken after look().
        const auto* focused = test.focused ? &now->elements[2] : nullptr;
        // The whole sentence is compared, so its wording is fixed by the table. "Enter" alone is
        // reported as "Return", whereas a combination such as "ctrl+enter" is repeated as it was
        // given. An empty reason means that the key may be pressed.
        EXPECT_EQ(judgeKey(test.key, focused, *now, test.wasWritten).reason, test.reason)
            << qPrintable(test.key + " in " + (focused ? focused->label() : "nothing"));
    }
}

} // namespace orvane
