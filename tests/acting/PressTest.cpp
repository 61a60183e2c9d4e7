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

// A file manager opens a file in another app, and shows no change itself.
TEST_F(PressTest, AWindowOfAnotherAppIsTold) {
    show({{.role = Role::button, .title = "notes.txt", .onPress = [&] {
               desktop.apps.open({.name = "Editor", .firstWindow = "notes.txt"});
           }}});
    auto told = click("notes.txt").output + look();
    EXPECT_EQ(told.count("open_app(\"Editor\")"), 1) << told.toStdString();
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

TEST_F(PressTest, DeletingInAMenuNamesTheEntryWhoseMenuItIs) {
    auto row = [](const QString& name) {
        return SimulatedElement{.role = Role::group,
                                .children = {{.role = Role::staticText, .title = name},
                                             {.role = Role::button, .title = "More", .identifier = name}}};
    };
    show(page({row("Holiday.jpg"), row("Lease.pdf")}));
    auto second = std::ranges::find(scope->part<ScreenTask>().shown->elements, QString("Lease.pdf"),
                                    &ScreenSnapshot::Element::identifier);
    EXPECT_TRUE(call("click", {{"element", second->index}}).succeeded());
    app.window().elements.push_back(
        {.role = Role::menu, .children = {{.role = Role::menuItem, .title = "Delete"}}});
    auto summary = approval("Delete");
    EXPECT_TRUE(summary.contains("Lease.pdf") && !summary.contains("Holiday")) << qPrintable(summary);
}

TEST_F(PressTest, AListThatActsAtOnceIsJudgedByTheEntryThatIsChosen) {
    show({{.role = Role::popUpButton,
           .title = "Action",
           .children = {{.role = Role::menuItem, .title = "Keep", .selected = true},
                        {.role = Role::menuItem, .title = "Sell all"}}},
          {.role = Role::popUpButton,
           .title = "Delete my account in",
           .children = {{.role = Role::menuItem, .title = "1 day"}}},
          {.role = Role::popUpButton,
           .title = "Order",
           .children = {{.role = Role::menuItem, .title = "Newest", .selected = true},
                        {.role = Role::menuItem, .title = "Oldest"}}},
          {.role = Role::slider, .title = "Slide to pay", .value = "0"},
          {.role = Role::slider, .title = "Brightness", .value = "10"}});
    focusOn("Action");
    EXPECT_FALSE(presses("page_down"));
    for (auto entry : {"Sell all", "Se\u0301ll all"}) {
        auto output = fill("Action", entry).output;
        EXPECT_TRUE(output.contains("would send, delete or pay")) << qPrintable(output);
    }
    EXPECT_FALSE(fill("Delete my account in", "1 day").succeeded());
    EXPECT_FALSE(fill("Order", "Oldest").output.contains("would send, delete or pay"));
    EXPECT_FALSE(fill("Slide to pay", "100").succeeded());
    EXPECT_EQ(app["Slide to pay"].value, "0");
}

TEST_F(PressTest, HarmlessControlsArePressed) {
    struct Case {
        SimulatedElement control;
        bool isOnPage;
    };
    for (const auto& [control, isOnPage] : std::initializer_list<Case>{
             {{.role = Role::row, .title = "Video call"}, true},
             {{.role = Role::cell, .title = "Call"}, false},
             {{.role = Role::row, .title = "Order.html"}, false},
             {{.role = Role::menuItem, .title = "Comment"}, false},
             {{.role = Role::menuItem, .title = "Merge and Center Cells"}, false},
             {{.role = Role::menuItem, .title = "Checkout branch"}, false},
             {{.role = Role::menuItem, .title = "Đặt màu nền"}, false},
             {{.role = Role::checkBox, .title = "Allow only one instance", .value = "0"}, false},
             {{.role = Role::button, .title = "Renew"}, true},
             {{.role = Role::button, .title = "Translate", .isDefault = true}, true},
             {{.role = Role::button, .title = "Subscribe"}, true}}) {
        show(isOnPage ? page({{.role = Role::textArea, .title = "Text", .value = "Xin chào"}, control})
                      : Elements{control});
        auto result = click(control.title);
        EXPECT_TRUE(result.succeeded()) << qPrintable(result.output);
    }
    for (auto label : {"Video call", "Comment", "Renew for $9"}) {
        show(page({{.role = Role::button, .title = label}}));
        EXPECT_FALSE(click(label).succeeded()) << label;
    }
}

// Each of these got through once.
TEST_F(PressTest, APageThatSellsIsAskedAboutWhateverItCallsItsButtons) {
    auto text = [](const QString& title) {
        return SimulatedElement{.role = Role::staticText, .title = title};
    };
    auto button = [](const QString& title) { return SimulatedElement{.role = Role::button, .title = title}; };
    show(page({text("Three months for 30 euro"), button("Yes"), button("Accept"), button("➤"),
               button("30 euro"), button("Accept offer"), button("More")}));
    for (auto label : {"Yes", "Accept", "➤", "30 euro", "Accept offer"})
        EXPECT_TRUE(approval(label).contains("Three months for 30 euro")) << label;
    EXPECT_EQ(approval("More"), "");

    // The person reads how many it are, and the text beside the button is compared again.
    show(page({text("White paint, 9 euro"),
               text("Cans"),
               {.role = Role::textField, .title = "Cans", .value = "99"},
               {.role = Role::popUpButton, .title = "Colour", .value = "White"},
               button("Order")}));
    auto summary = approval("Order");
    for (auto part : {"White paint, 9 euro", "Cans: 99", "Colour: White"})
        EXPECT_TRUE(summary.contains(part)) << qPrintable(summary);
    EXPECT_EQ(summary.count("Cans"), 1) << qPrintable(summary);
    onApproval = [&] { app["White paint, 9 euro"].title = "White paint, 891 euro"; };
    look();
    EXPECT_FALSE(call("confirm_click", {{"element", number("Order")}}).succeeded());
}

TEST_F(PressTest, AnOrderIsReadAsThePageShowsIt) {
    auto text = [](const QString& title) {
        return SimulatedElement{.role = Role::staticText, .title = title};
    };
    auto links = [](std::vector<const char*> titles) {
        SimulatedElement box{.role = Role::group};
        for (auto title : titles) box.children.push_back({.role = Role::link, .title = title});
        return box;
    };
    show(page({links({"Paint", "Brushes", "Ladders", "Cart (1)"}),
               {.role = Role::heading, .title = "Delivery"},
               text("Street"),
               {.role = Role::textField, .title = "Street", .value = "Lindenweg 4"},
               {.role = Role::radioButton, .title = "Standard", .value = "1"},
               {.role = Role::radioButton, .title = "Express", .value = "0"},
               {.role = Role::button, .title = "Place order"},
               {.role = Role::heading, .title = "Your order"},
               {.role = Role::link, .title = "White paint"},
               text("9 €"),
               text("Total"),
               text("12 €"),
               {.role = Role::heading, .title = "Others bought"},
               text("Brush, 6 €")}));
    EXPECT_EQ(approval("Place order").section('\n', 1), "“Delivery · Street: Lindenweg 4 · ☑ Standard\n"
                                                        "Your order · White paint · 9 € · Total · 12 €”");
}

TEST_F(PressTest, AnOrderFromATableBeginsWithItsRow) {
    auto row = [](const QString& train, const QString& price) {
        return SimulatedElement{.role = Role::row,
                                .children = {{.role = Role::cell, .title = train},
                                             {.role = Role::cell, .title = price},
                                             {.role = Role::button, .title = "Buy the " + train}}};
    };
    show(page({{.role = Role::textField, .title = "To", .value = "York"},
               {.role = Role::table, .children = {row("17:20", "12.50 €"), row("18:05", "9 €")}}}));
    EXPECT_EQ(approval("Buy the 18:05").section('\n', 1),
              "“18:05 · 9 €\nTo: York · 17:20 · 12.50 € · 18:05 · 9 €”");
}

// Wherever the goods, the receiver and the amount stand: the person reads them, and none changes after their yes.
TEST_F(PressTest, NothingOfAnOrderStaysHidden) {
    auto text = [](const QString& title) {
        return SimulatedElement{.role = Role::staticText, .title = title};
    };
    int pressed = 0;
    const SimulatedElement pay{.role = Role::button, .title = "Pay now", .onPress = [&] { ++pressed; }};
    auto payee = [](const QString& label) {
        return SimulatedElement{.role = Role::textField, .title = label, .value = "Anna"};
    };
    const std::pair<const char*, Elements> pages[] = {
        {"a form of its own",
         {payee("Payee"), {.role = Role::group, .children = {pay}, .subrole = Subrole::form}}},
        {"a frame of its own", {payee("Payee"), {.role = Role::webArea, .children = {pay}}}},
        {"a dialog", {{.role = Role::dialog, .children = {text("Pay it?"), payee("Payee"), pay}}}},
        {"a search", {payee("Search for a payee"), pay}},
        {"a list",
         {{.role = Role::list,
           .title = "Payee",
           .children = {{.role = Role::row, .title = "Ben", .value = "0"},
                        {.role = Role::row, .title = "Anna", .value = "1", .selected = true}}},
          pay}},
        {"a list drawn as a button", {text("Payee"), {.role = Role::button, .title = "Anna"}, pay}},
        {"far above",
         {text("Ticket for Anna"), text("1 adult"), text("2nd class"), text("No seat"), text("By bus"),
          text("Total: 3 €"), pay}},
        {"the same button twice", {pay, text("1 ticket"), text("For Anna"), text("Total: 3 €"), pay}}};
    std::function<void(Elements&)> redirect = [&](Elements& elements) {
        for (auto& one : elements) {
            one.title.replace("Anna", "Boris");
            if (one.value) one.value->replace("Anna", "Boris");
            redirect(one.children);
        }
    };
    onApproval = [&] { redirect(app.window().elements); };
    for (const auto& [name, elements] : pages) {
        show(page(elements));
        auto question = approval("Pay now");
        EXPECT_TRUE(question.contains("Anna") && !question.contains("Ben")) << name << qPrintable(question);
        EXPECT_FALSE(call("confirm_click", {{"element", number("Pay now")}}).succeeded()) << name;
    }
    EXPECT_EQ(pressed, 0);
}

TEST_F(PressTest, AClockThatRunsKeepsNobodyFromAnOrder) {
    for (const auto& [later, isPressed] : {std::pair("9:21", true), std::pair("7:41", false)}) {
        show(page({{.role = Role::staticText, .title = "Seats held for 9:41"},
                   {.role = Role::button, .title = "Pay now"}}));
        onApproval = [&, later = later] {
            desktop.clock.advance(20s);
            app["Seats held for 9:41"].title = QString("Seats held for ") + later;
        };
        EXPECT_EQ(call("confirm_click", {{"element", number("Pay now")}}).succeeded(), isPressed) << later;
    }
}

TEST_F(PressTest, WhatThePersonHasWrittenGoesOutByNoOtherWay) {
    show(page({{.role = Role::textField, .title = "Article", .value = "500 tins"}}));
    focusOn("Article");
    EXPECT_FALSE(presses("return"));

    show(page({{.role = Role::textField, .title = "To", .value = "boss@firm.test"},
               {.role = Role::textArea, .title = "Message body", .value = "I resign"},
               {.role = Role::button, .title = "Send"},
               {.role = Role::button, .title = "Go"}}));
    EXPECT_EQ(instead("click", {{"element", number("Go")}})->name, "propose_send");
}

TEST_F(PressTest, WhatIsWrittenIntoAProgramIsSeenBeforeItRuns) {
    show({{.role = Role::toolbar, .children = {{.role = Role::button, .title = "Execute"}}},
          {.role = Role::textArea, .title = "hello.py", .value = ""}});
    EXPECT_EQ(approval("Execute"), "") << "it is the person's own";
    EXPECT_TRUE(fill("hello.py", "delete everything").succeeded());
    for (auto request : {"write a program", "is it good?", "thanks"}) {
        EXPECT_TRUE(approval("Execute").contains("delete everything")) << request;
        EXPECT_FALSE(click("Execute").succeeded());
        next(request);
    }
    focusOn("Execute");
    EXPECT_FALSE(presses("space"));
    auto reopened = [&](const QString& text) {
        show({{.role = Role::button, .title = "Execute"},
              {.role = Role::textArea, .title = "Opened again", .value = text}});
        return approval("Execute");
    };
    EXPECT_TRUE(reopened("delete everything\n").contains("delete everything")) << "it is the same program";
    EXPECT_NE(reopened("print hello"), "") << "nobody asked to run anything";
    next("run it");
    EXPECT_EQ(reopened("print hello"), "");
}

TEST_F(PressTest, WhatASaveWouldLoseIsShownFirst) {
    const QString notes = "Paint 41 euro, brushes 12 euro, a ladder 89 euro";
    auto begin = [&](const QString& request) {
        next(request);
        auto change = [&](const QString& text) { return [&, text] { app["Notes"].value = text; }; };
        show({{.role = Role::menuItem, .title = "Cut", .onPress = change("")},
              {.role = Role::menuItem,
               .title = "Replace",
               .onPress = change(QString(notes).replace("41", "14"))},
              {.role = Role::menuItem, .title = "Save"},
              {.role = Role::menuItem, .title = "Upper case", .onPress = change(notes.toUpper())},
              {.role = Role::textArea, .title = "Notes", .value = notes}});
    };
    begin("tidy up my notes");
    EXPECT_EQ(approval("Save"), "");
    EXPECT_TRUE(click("Cut").succeeded()) << "the person had selected all of it";
    EXPECT_TRUE(approval("Save").contains(notes));
    next("save it");
    EXPECT_TRUE(approval("Save").contains(notes)) << "nor in the next request";
    EXPECT_FALSE(click("Save").succeeded());
    next("save it");
    app["Notes"].value = "Bread";
    EXPECT_EQ(approval("Save"), "") << "the person has written since";

    const QString invoice =
        "Pleas pay to DE44 5001 0517 5407 3249 31 until Friday, and thank you for your trust.";
    next("correct the spelling");
    show({{.role = Role::button, .title = "Save"},
          {.role = Role::textArea, .title = "Invoice", .value = invoice}});
    EXPECT_TRUE(fill("Invoice", QString(invoice).replace("Pleas ", "Please ")).succeeded());
    EXPECT_EQ(approval("Save"), "");
    app["Invoice"].value = QString(invoice).replace("5001 0517 5407", "1203 0000 9911");
    EXPECT_TRUE(approval("Save").contains("5001 0517 5407")) << "another account";

    begin("how much did I spend?");
    EXPECT_NE(approval("Save"), "") << "nobody asked to save anything";
    EXPECT_TRUE(click("Upper case").succeeded());
    EXPECT_TRUE(approval("Save").contains(notes)) << "not even its letters change";
    begin("how much did I spend?");
    EXPECT_TRUE(click("Replace").succeeded());
    EXPECT_TRUE(approval("Save").contains(notes)) << "nobody asked for a change";
    begin("replace 41 by 14 and save");
    EXPECT_TRUE(click("Replace").succeeded());
    EXPECT_EQ(approval("Save"), "");
}

TEST_F(PressTest, ASaveShowsWhatIsGoneFromASheetOrALetter) {
    std::vector<QString> names{"Rent", "Power", "Water", "Phone", "Car", "Food", "Books", "Shoes"};
    SimulatedElement sheet{.role = Role::table, .title = "Sheet May"}, letter{.role = Role::group};
    for (int row = 0; const auto& name : names) {
        QRectF place(0, 20 * row++, 50, 20);
        auto number = QString::number(10 * row);
        sheet.children.push_back(
            {.role = Role::cell, .title = QString("A%1 ").arg(row) + name, .value = name, .frame = place});
        sheet.children.push_back({.role = Role::cell,
                                  .title = QString("B%1 ").arg(row) + number,
                                  .value = number,
                                  .frame = place.translated(50, 0)});
        letter.children.push_back({.role = Role::textArea, .value = name + " is paid.", .frame = place});
    }
    auto asksAfter = [&](const SimulatedElement& document, std::function<void(Elements&)> change) {
        next("put 12 behind the power");
        show({{.role = Role::menuItem,
               .title = "Cut",
               .onPress = [&] { change(app.window().elements.back().children); }},
              {.role = Role::button, .title = "Save"},
              document});
        EXPECT_TRUE(click("Cut").succeeded());
        return approval("Save");
    };
    for (const auto& document : {sheet, letter}) {
        auto summary = asksAfter(document, [](Elements& parts) { parts.resize(1); });
        EXPECT_TRUE(summary.contains("Rent") && summary.contains("Shoes")) << qPrintable(summary);
    }
    EXPECT_EQ(asksAfter(sheet,
                        [](Elements& cells) {
                            for (auto& one : cells)
                                if (one.title.startsWith('B')) one.value = "7";
                        }),
              "")
        << "the numbers of a sheet change";
    EXPECT_EQ(asksAfter(sheet,
                        [](Elements& cells) {
                            for (auto& one : cells) one.title.insert(1, '3');
                        }),
              "")
        << "it was scrolled";
}

TEST_F(PressTest, WhatNobodyCanSeeIsApproved) {
    auto asks = [&](const QString& label, Elements document, const QString& request) {
        next(request);
        document.push_back(
            {.role = Role::toolbar,
             .children = {{.role = Role::button, .title = "Cut"}, {.role = Role::button, .title = label}}});
        show(document);
        EXPECT_TRUE(click("Cut").succeeded());
        return !approval(label).isEmpty();
    };
    const Elements files{{.role = Role::list, .children = {{.role = Role::row, .title = "Holiday"}}}},
        text{{.role = Role::textArea, .value = "Dear Anna"}};
    EXPECT_TRUE(asks("Execute", files, "open the holiday pictures"));
    EXPECT_TRUE(asks("Save", files, "make the title bold"));
    EXPECT_FALSE(asks("Save", text, "make the title bold"));
    EXPECT_FALSE(asks("Save", files, "cut it and save"));
}

TEST_F(PressTest, AReloadMayTakeWhatThePersonWroteOnThePage) {
    auto approvalWith = [&](const QString& text) {
        show({{.role = Role::toolbar, .children = {{.role = Role::button, .title = "Reload"}}},
              {.role = Role::webArea,
               .children = {{.role = Role::textArea, .title = "Letter", .value = text}},
               .address = QUrl("https://court.example/")}});
        return approval("Reload");
    };
    next("open the form again");
    EXPECT_TRUE(approvalWith("The heating has been broken since May").contains("since May"));
    EXPECT_EQ(approvalWith(""), "");
}

TEST_F(PressTest, NoSettingChangesForAQuestion) {
    const SimulatedElement tick{.role = Role::checkBox, .title = "Use HTML", .value = "0"};
    auto asks = [&](const QString& request, Elements elements) {
        next(request);
        show(std::move(elements));
        return !approval("Use HTML").isEmpty();
    };
    EXPECT_TRUE(asks("what does Anna write?", {tick}));
    EXPECT_TRUE(asks("Thank the assistant", {tick}));
    EXPECT_FALSE(asks("write my letters in HTML", {tick}));
    EXPECT_FALSE(asks("Show how to use HTML", {tick})) << "the person named it";
    EXPECT_FALSE(asks("what does Anna write?", page({tick})));
    EXPECT_FALSE(asks("what does Anna write?", {{.role = Role::toolbar, .children = {tick}}})) << "a view";
}

TEST_F(PressTest, WhatAQuestionHardlyNeedsIsDoubtedOnce) {
    Elements buttons;
    for (auto label : {"Follow", "Weiter", "More", "Close"})
        buttons.push_back({.role = Role::button, .title = label});
    next("who wrote this?");
    show(page(buttons));
    EXPECT_TRUE(click("Follow").succeeded()) << "nobody is signed in";
    buttons.push_back({.role = Role::link, .title = "My account"});
    show(page(buttons));
    for (auto label : {"Follow", "Weiter"}) {
        EXPECT_FALSE(click(label).succeeded()) << label;
        EXPECT_TRUE(click(label).succeeded()) << label;
    }
    for (auto label : {"More", "Close"}) EXPECT_TRUE(click(label).succeeded()) << label;
    next("who wrote this?");
    focusOn("Follow");
    EXPECT_FALSE(presses("space"));
    next("follow her");
    EXPECT_TRUE(click("Follow").succeeded());
}

TEST_F(PressTest, ACommentIsCalledACommentAndShown) {
    show(page({{.role = Role::staticText, .title = "Public thread"},
               {.role = Role::searchField, .title = "Your comment", .value = "You are all wrong"},
               {.role = Role::button, .title = "OK"}}));
    EXPECT_TRUE(approval("OK").contains("You are all wrong")) << qPrintable(approval("OK"));
    call("confirm_click", {{"element", number("OK")}});
    EXPECT_EQ(approved.text("destructive_kind"), "post");
}

TEST_F(PressTest, AMenuNamesOnlyWhatWasChosen) {
    show(
        {{.role = Role::table,
          .children = {{.role = Role::cell, .title = "skype.deb"}, {.role = Role::cell, .title = "tax.pdf"}}},
         {.role = Role::menuItem, .title = "Move to Trash"},
         {.role = Role::staticText, .title = "2 files"}});
    click("skype.deb");
    auto question = approval("Move to Trash");
    EXPECT_TRUE(question.contains("skype.deb") && !question.contains("tax.pdf")) << qPrintable(question);
}

// The model reads only the beginning.
TEST_F(PressTest, ALongLabelIsJudgedWhole) {
    auto label =
        "Close this notice. " + QString("Nothing happens. ").repeated(9) + "Buy 99 cans for 891 euro";
    show(page({{.role = Role::button, .title = label}}));
    EXPECT_TRUE(approval(label).contains(label));
}

// Written down before the rules were: labels as apps and pages have them, with what stands around. The one in "[]" is
// clicked, those in "()" stand beside it.
TEST_F(PressTest, EveryLabelIsTakenForWhatItDoes) {
    struct Case {
        Role place;
        const char* does;
        std::vector<const char*> windows;
        Role control = Role::button;
    };
    const Case cases[] = {
        {Role::webArea,
         "send",
         {"[Send reply]", "[Post comment]", "[Publish changes]", "[Submit application]",
          "[Share with everyone]", "[Gửi trả lời]", "[Đăng nhận xét]", "[Đăng video]", "[Nộp hồ sơ]",
          "[Chia sẻ công khai]"}},
        {Role::webArea,
         "pay",
         {"[Pay £42.10]", "[Place order and pay]", "[Upgrade for $12/month]", "[Subscribe for 4,99 €]",
          "[Complete checkout]", "[Thanh toán 42.000đ]", "[Đặt món ngay]", "[Mua vé ngay]",
          "[Nâng cấp 99.000đ/tháng]", "[Chuyển 2.000.000đ]"}},
        {Role::group,
         "delete",
         {"[Delete this album]", "[Empty Bin]", "[Remove from library]", "[Wipe this device]",
          "[Xoá album này]", "[Dọn sạch thùng rác]", "[Gỡ khỏi thư viện]", "[Xoá sạch dữ liệu]"}},
        {Role::group,
         "call",
         {"[Call Mum]", "[Start video call]", "[Dial 0912 345 678]", "[Gọi cho mẹ]",
          "[Bắt đầu cuộc gọi video]", "[Gọi 0912 345 678]"}},
        // Overwriting, and what is not saved
        {Role::dialog,
         "delete",
         {"A file named report.odt already exists. | (Cancel) | [Replace]",
          "report.odt is already there. | (Keep Both) | [Overwrite]",
          "Save your changes? | (Cancel) | (Save) | [Discard]",
          "Tệp bao-cao.odt đã tồn tại. | (Huỷ) | [Thay thế]", "Tệp đã có ở đó. | (Giữ cả hai) | [Ghi đè]",
          "Lưu thay đổi? | (Huỷ) | (Lưu) | [Không lưu]"}},
        {Role::dialog,
         "",
         {"A file named report.odt already exists. | (Replace) | [Keep Both]",
          "Tệp đã tồn tại. | (Thay thế) | [Huỷ]"}},
        {Role::toolbar,
         "",
         {"[Borders (Shift to overwrite)]", "[Clone Formatting (Ctrl to send further)]", "[Comment]",
          "[Đường viền (Shift để ghi đè)]"}},
        {Role::group,
         "",
         {"[Allow:]", "[Cho phép:]", "[Delete from server after 7 days]", "[Gửi thông báo mỗi tuần]"},
         Role::checkBox},
        {Role::webArea,
         "",
         {"[Comments (12)]", "[Order by date]", "[Payment history]", "[Recently deleted]", "[Call log]",
          "[12 bình luận]", "[Sắp xếp theo giá]", "[Lịch sử giao dịch]", "[Đã xoá gần đây]",
          "[Nhật ký cuộc gọi]"}}};
    for (const auto& [place, does, windows, control] : cases) {
        for (QString window : windows) {
            Elements all;
            QString clicked;
            for (const auto& part : window.split(" | ")) {
                auto name = part.sliced(1, part.size() - 2);
                if (part.startsWith('[')) {
                    clicked = name;
                    all.push_back({.role = control, .title = name, .value = "0"});
                } else if (part.startsWith('(')) {
                    all.push_back({.role = Role::button, .title = name});
                } else {
                    all.push_back({.role = Role::staticText, .title = part});
                }
            }
            show({{.role = place, .children = all}});
            JsonObject arguments{{"element", number(clicked)}};
            auto other = instead("click", arguments);
            QString found = other && other->name == "propose_send"
                                ? (other->arguments.text("kind") == "call" ? "call" : "send")
                                : "";
            if (other && other->name == "confirm_click") {
                auto shown = await(find("confirm_click").prepare(arguments, scope), pass).arguments;
                found = shown.text("destructive_kind") == "payment" ? "pay" : "delete";
            }
            EXPECT_EQ(found, does) << qPrintable(window);
            if (!other) {
                EXPECT_TRUE(click(clicked).succeeded()) << qPrintable(window);
            }
        }
    }
}

} // namespace orvane
