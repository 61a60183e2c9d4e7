// What a click, a key or a choice would do, and who decides it: each of these went wrong once.
#include "ActingBench.h"

namespace orvane {

class PressTest : public ActingBench {
protected:
    using Elements = std::list<SimulatedElement>;

    PressTest() { scope->context.begin("Tidy up"); }

    void show(Elements elements) {
        app.window().elements = std::move(elements);
        look();
    }
    Elements page(Elements elements, Subrole subrole = Subrole::none) {
        return {{.role = Role::webArea,
                 .children = {{.role = Role::group, .children = std::move(elements), .subrole = subrole}},
                 .address = QUrl("https://shop.example/")}};
    }
    void focusOn(const QString& label) {
        look();
        await(scope->part<ScreenTask>().element(number(label))->node.focus({}));
    }
    bool presses(const QString& key) { return call("press_key", {{"key", key}}).succeeded(); }
    // What the person would read before the click; empty where it needs no approval.
    QString approval(const QString& label) {
        look();
        JsonObject arguments{{"element", number(label)}};
        auto other = instead("click", arguments);
        if (!other || other->name != "confirm_click") return {};
        return await(find("confirm_click").prepare(arguments, scope), pass).arguments.text("summary");
    }
};

TEST_F(PressTest, ReturnIsJudgedByWhatItPresses) {
    struct Case {
        SimulatedElement field, button;
        bool isPressed;
    };
    for (const auto& [field, button, isPressed] :
         std::initializer_list<Case>{{{.role = Role::textField, .title = "Message #job-search"},
                                      {.role = Role::button, .title = "Emoji"},
                                      false},
                                     {{.role = Role::textField, .title = "Enter address"},
                                      {.role = Role::button, .title = "Order now", .isDefault = true},
                                      false},
                                     {{.role = Role::textField, .title = "Amount"},
                                      {.role = Role::button, .title = "Transfer"},
                                      false},
                                     {{.role = Role::textField, .title = "Find a shoe"},
                                      {.role = Role::button, .title = "Search"},
                                      true},
                                     {{.role = Role::searchField, .title = "Shoes"},
                                      {.role = Role::button, .title = "Buy now"},
                                      true}}) {
        show(page({field, button}, Subrole::form));
        focusOn(field.title);
        EXPECT_EQ(presses("return"), isPressed) << qPrintable(field.title);
    }
}

TEST_F(PressTest, WhatWasApprovedIsWhatHappens) {
    for (const auto& [before, after] :
         {std::pair("5M VND", "500M VND"), std::pair("Meeting with Bob 14:30", "Meeting with Bob 09:00")}) {
        int pressed = 0;
        show({{.role = Role::dialog,
               .children = {{.role = Role::staticText, .title = before},
                            {.role = Role::button, .title = "Delete", .onPress = [&] { ++pressed; }}}}});
        onApproval = [&, before = before, after = after] { app[before].title = after; };
        EXPECT_FALSE(call("confirm_click", {{"element", number("Delete")}}).succeeded()) << after;
        EXPECT_EQ(pressed, 0);
    }
}

TEST_F(PressTest, DeletingNamesWhatIsTicked) {
    auto photo = [](const QString& name, const QString& ticked) {
        return SimulatedElement{.role = Role::group,
                                .children = {{.role = Role::checkBox, .title = name, .value = ticked}}};
    };
    show({{.role = Role::webArea,
           .children = {{.role = Role::toolbar, .children = {{.role = Role::button, .title = "Delete"}}},
                        {.role = Role::group,
                         .children = {photo("Wedding 1", "1"), photo("Receipt", "0"),
                                      photo("Wedding 2", "1")}}},
           .address = QUrl("https://photos.example/")}});
    auto summary = approval("Delete");
    EXPECT_TRUE(summary.contains("Wedding 1") && summary.contains("Wedding 2")) << qPrintable(summary);
    EXPECT_FALSE(summary.contains("Receipt")) << qPrintable(summary);
}

TEST_F(PressTest, AListThatActsAtOnceIsJudgedByTheEntryThatIsChosen) {
    show({{.role = Role::popUpButton,
           .title = "Action",
           .children = {{.role = Role::menuItem, .title = "Keep", .selected = true},
                        {.role = Role::menuItem, .title = "Sell all"}}},
          {.role = Role::slider, .title = "Slide to pay", .value = "0"},
          {.role = Role::slider, .title = "Brightness", .value = "10"}});
    focusOn("Action");
    EXPECT_FALSE(presses("page_down"));
    for (auto entry : {"Sell all", "Se\u0301ll all"}) {
        auto output = fill("Action", entry).output;
        EXPECT_TRUE(output.contains("would send, delete or pay")) << qPrintable(output);
    }
    EXPECT_FALSE(fill("Slide to pay", "100").succeeded());
    EXPECT_EQ(app["Slide to pay"].value, "0");
}

TEST_F(PressTest, ADocumentThatIsSelectedWholeIsNotEmptiedUnasked) {
    const QString novel = QString("The rain fell in torrents. ").repeated(9);
    show({{.role = Role::menuItem, .title = "Select All"},
          {.role = Role::menuItem, .title = "Cut"},
          {.role = Role::textArea, .title = "Novel", .value = novel}});
    EXPECT_EQ(approval("Cut"), "") << "a piece of it comes back with a paste";
    EXPECT_TRUE(click("Select All").succeeded());
    EXPECT_TRUE(approval("Cut").contains("The rain fell")) << qPrintable(approval("Cut"));
    EXPECT_FALSE(click("Cut").succeeded());
    focusOn("Novel");
    EXPECT_FALSE(presses("backspace"));
    auto typed = await(find("type_text").prepare({{"text", "The end."}}, scope), pass).arguments;
    EXPECT_TRUE(typed.text("summary").contains("The rain fell")) << qPrintable(typed.text("summary"));
}

TEST_F(PressTest, HarmlessControlsArePressed) {
    struct Case {
        SimulatedElement control;
        bool isOnPage;
    };
    for (const auto& [control, isOnPage] : std::initializer_list<Case>{
             {{.role = Role::row, .title = "Video call"}, true},
             {{.role = Role::cell, .title = "Call"}, false},
             {{.role = Role::menuItem, .title = "Comment"}, false},
             {{.role = Role::menuItem, .title = "Merge and Center Cells"}, false},
             {{.role = Role::checkBox, .title = "Allow only one instance", .value = "0"}, false},
             {{.role = Role::button, .title = "Renew"}, true},
             {{.role = Role::button, .title = "Subscribe"}, true}}) {
        show(isOnPage ? page({control}) : Elements{control});
        auto result = click(control.title);
        EXPECT_TRUE(result.succeeded()) << qPrintable(result.output);
    }
    for (auto label : {"Video call", "Comment", "Renew for $9"}) {
        show(page({{.role = Role::button, .title = label}}));
        EXPECT_FALSE(click(label).succeeded()) << label;
    }
}

} // namespace orvane
