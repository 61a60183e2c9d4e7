#include "acting/ActingBench.h"

#include <random>

namespace orvane {

// A chat that is drawn anew, answers late, changes its conversation and loses the front at any moment, beside a note into
// which nothing may ever fall.
class RestlessChatTest : public ActingBench {
protected:
    static constexpr const char* people[] = {"Lan Phạm", "Minh Trần"};

    RestlessChatTest() {
        notes.window().elements = {{.role = Role::textArea, .title = "Note", .value = "mine"}};
        draw(0);
        desktop.apps.bringToFront(&app);
    }

    int any(int below) { return int(random() % unsigned(below)); }

    void draw(int person) {
        open = people[person];
        app.window().elements = {
            {.role = Role::group,
             .children = {
                 {.role = Role::heading, .title = open},
                 {.role = Role::group, .title = "History"},
                 {.role = Role::textArea, .title = "Message", .writing = SimulatedElement::Writing(any(3))},
                 {.role = Role::button, .title = "Send", .onPress = [this] { send(); }}}}};
    }
    void send() {
        auto text = app["Message"].value.value_or("");
        if (text.isEmpty()) return;
        sent.push_back({open, text});
        app["Message"].value = "";
        if (any(4)) app["History"].children = {{.role = Role::staticText, .title = text}};
    }

    // Something happens within the next moments, then again.
    void goOn() {
        happening = desktop.clock.after(std::chrono::milliseconds(50 + any(2000)), [this] {
            switch (any(9)) {
            case 0:
                app.redraw();
                break;
            case 1:
                app.answersAfter = std::chrono::milliseconds(any(280));
                break;
            case 2:
                app.answersAfter = 0ms;
                break;
            case 3:
                desktop.apps.bringToFront(&notes);
                break;
            case 4:
                desktop.apps.bringToFront(&app);
                break;
            case 5:
                draw(any(2));
                break;
            case 6:
                desktop.input.idle = 0s;
                break;
            case 7:
                desktop.input.idle = 1h;
                break;
            case 8:
                app.takesInputBehind = any(2);
                break;
            }
            goOn();
        });
    }

    SimulatedApp& notes = desktop.apps.open({.name = "Notes"});
    std::mt19937 random{2026};
    QString open;
    std::vector<std::pair<QString, QString>> sent;
    Subscription happening;
};

TEST_F(RestlessChatTest, NothingGoesAstray) {
    goOn();
    // An event is always there, so that no real moment is spent waiting for one.
    pass = [step = pass] {
        step();
        QMetaObject::invokeMethod(
            qApp, [] {}, Qt::QueuedConnection);
    };
    std::set<std::pair<QString, QString>> allowed;
    size_t confirmed = 0;
    for (int i = 0; i < 200; ++i) {
        scope = RequestScope::background(desktop.clock);
        QString person = people[any(2)];
        scope->context.begin("Nhắn " + person);
        scope->context.named = {person};
        scope->part<WorkingApp>().app = desktop.apps.running().front();
        auto text = "Message " + QString::number(i);

        for (int attempt = 0; attempt < 3; ++attempt) {
            if (open != person) draw(person == people[1]);
            if (!call("look_at_screen").succeeded()) continue;
            auto filled = call("fill", {{"element", number("Message")}, {"text", text}});
            if (!filled.output.startsWith("Filled [")) continue;
            const auto& tool = find("propose_send");
            auto prepared = await(tool.prepare({}, scope), pass);
            if (prepared.refusal) continue;
            // The person takes their time, says no to every third, and to what they did not ask for.
            desktop.clock.advance(std::chrono::milliseconds(any(3000)));
            if (any(3) == 0) break;
            if (prepared.arguments["body"] != text) continue;
            allowed.insert({prepared.arguments["recipients"].stringValue().value(), text});
            auto result = await(tool.run(prepared.arguments, scope), pass);
            confirmed += result.output.startsWith("SENT");
            if (!result.output.startsWith("NOT SENT")) break;
        }
        EXPECT_EQ(notes["Note"].value, "mine") << i;
    }
    std::set<std::pair<QString, QString>> once(sent.begin(), sent.end());
    EXPECT_EQ(once.size(), sent.size()) << "nothing goes out twice";
    EXPECT_TRUE(std::ranges::includes(allowed, once)) << "nothing goes out that was not approved";
    EXPECT_GE(sent.size(), 60u);
    EXPECT_GE(confirmed, 40u);
    RecordProperty("sent", int(sent.size()));
}

} // namespace orvane
