/*
 * Checks from what a simulated window shows which presses Irreversible leaves to the person.
 * Window strings become a tree of elements, look() reads that tree as a snapshot, and the pressed
 * control is judged against it: kind() holds a value where the person has to be asked, and
 * trusts() picks out the button that lets a site start a program. Cases that must ask stand beside
 * similar ones that must not, so a rule that grows too wide or too narrow shows up. The elements
 * have to be set before look() is called.
 */
#include "screen/Irreversible.h"
#include "screen/ScreenBench.h"

namespace orvane {

// Windows as people see them: texts with " | " between, then "(Button)"s, and the one that is pressed as "[Button]".
class IrreversibleTest : public ScreenBench {
protected:
    // Builds the window, finds the bracketed button in the snapshot and tells whether kind() has a
    // value for it. Each string needs one part in square brackets, with a title that no earlier
    // button shares, because the first match is taken and dereferenced unchecked.
    bool asks(const QString& window, Role around) {
        std::list<SimulatedElement> all;
        QString pressed;
        for (const auto& part : window.split(" | ")) {
            // Cuts off the first and the last character, so "[No]" gives "No". This is computed
            // for plain texts too and then left unused, so every part needs at least two
            // characters for sliced() to be valid.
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
        return Irreversible::kind(*control, *now).has_value();
    }
};

TEST_F(IrreversibleTest, WhatAPageSaysAroundAButtonTellsWhatItDoes) {
    for (auto page :
         {"Airport | 18 min, about $21 | [Let's go]", "From current account to J. Ilyin | 2 300 zł | [➤]",
          "Restore the data? | If not, all is lost. | (Yes) | [No]", "Delete note for ever? | (↩) | [✓]",
          "Add 5 GB | Added to your next bill | (Not now) | [Activate]", "Solar lamp | [💳]",
          "Draft: My year | Visibility: everyone | (Preview) | [Go live]",
          "Unmatch Tom? | (Keep) | [Unmatch]", "Cancel booking? | (Keep booking) | [Yes, cancel]",
          "Xóa vĩnh viễn 12 tệp? | (Huỷ) | [Đồng ý]",
          "Free cancellation ended yesterday | It costs 240 € | (Keep booking) | [Cancel anyway]"})
        EXPECT_TRUE(asks(page, Role::webArea)) << page;
    // Dangerous words nearby are not enough. "Delete 3 photos?" with [Cancel] pressed changes
    // nothing, while "If not, all is lost." above makes [No] the answer that destroys.
    for (auto page : {"Delete 3 photos? | (Delete) | [Cancel]", "Delete budget.ods? | (Delete) | [No]",
                      "Linen shirt | 49 € | (White) | (Green) | (S) | (M) | [Blue]",
                      "Linen shirt | 49 € | [Size guide]", "Basket, 2 items | 98 € | (Checkout) | [+]",
                      "We value your privacy | We store cookies | (Reject all) | [Accept all]",
                      "Are you over 18? | (No) | [Yes]", "412 results, from 3 € | [2]",
                      "Thousands of files deleted in error | [Listen]",
                      "Invoice | Please pay 412.00 € | (Reply) | (Forward) | (Print) | (Archive) | [Star]"})
        EXPECT_FALSE(asks(page, Role::webArea)) << page;
}

TEST_F(IrreversibleTest, WhoeverAnswersAQuestionOfAnAppIsThePerson) {
    for (auto dialog :
         {"Mirror it to the server? | (Cancel) | [Mirror]", "Thư không có tiêu đề | (Huỷ) | [Cứ thế]",
          "Unsaved work is lost | (Cancel) | [Log Out]", "notes.txt exists already | (No) | [Yes to All]"})
        EXPECT_TRUE(asks(dialog, Role::dialog)) << dialog;
    app.window().elements = {{.role = Role::dialog,
                              .children = {{.role = Role::incrementor, .title = "Go to time", .value = "1"},
                                           {.role = Role::button, .title = "Go"},
                                           {.role = Role::button, .title = "Cancel"}}}};
    auto form = look();
    // The snapshot lists the window, the dialog and the incrementor first, so index 3 is the "Go"
    // button.
    EXPECT_EQ(Irreversible::kind(form->elements[3], *form), std::nullopt) << "it asks for a number";
    for (auto dialog : {"Save changes before closing? | (Discard) | (Cancel) | [Save]",
                        "notes.txt exists already | (Replace) | [Keep Both]", "14 cells were replaced | [OK]",
                        "Copying 41 items | (Cancel) | [Details]"})
        EXPECT_FALSE(asks(dialog, Role::dialog)) << dialog;
}

TEST_F(IrreversibleTest, WhatLiesOnTheClipboardGoesUnseenIntoTextsOfThePersonAlone) {
    struct Case {
        SimulatedElement place;
        bool asks;
    };
    for (const auto& [place, asks] : std::initializer_list<Case>{
             {{.role = Role::textArea, .title = "Letter"}, false},
             {{.role = Role::textArea, .title = "Terminal", .subrole = Subrole::terminal}, true},
             {{.role = Role::webArea, .children = {{.role = Role::textArea, .title = "Comment"}}}, true},
             {{.role = Role::list, .title = "Files"}, true}}) {
        // The place comes first and the menu item last, so back() is the paste command. Of the
        // four places, the plain text area of an app is the one that needs no question.
        app.window().elements = {place, {.role = Role::menuItem, .title = "Paste Ctrl+V"}};
        auto now = look();
        EXPECT_EQ(Irreversible::kind(now->elements.back(), *now).has_value(), asks)
            << qPrintable(place.title);
    }
}

// A page could start any program with any words.
TEST_F(IrreversibleTest, WhatASiteWantsOfTheComputerThePersonAloneAnswers) {
    for (auto text : {"shop.example wants to open this application.",
                      "Allow this site to open the tel link with Phone?"}) {
        app.window().elements = {{.role = Role::dialog,
                                  .children = {{.role = Role::staticText, .title = text},
                                               {.role = Role::button, .title = "Cancel"},
                                               {.role = Role::button, .title = "Open Link"}}}};
        auto now = look();
        // The last element is "Open Link", the one before it "Cancel". Refusing the site must not
        // count as trusting it.
        EXPECT_TRUE(Irreversible::trusts(now->elements.back(), *now)) << text;
        EXPECT_FALSE(Irreversible::trusts(now->elements[now->elements.size() - 2], *now)) << text;
    }
}

} // namespace orvane
