// The tools for other apps, called as the agent loop calls them, on a simulated desktop.
#pragma once

#include "acting/ScreenAgentTools.h"
#include "desktop/SimulatedDesktop.h"
#include "request/Understanding.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {

// A test lays out windows in `app`, sets the request with next() and calls tools by name. The
// simulated clock drives the waiting, and screen, people and settings last for the whole test,
// while each request gets its own scope.
class ActingBench : public testing::Test {
protected:
    explicit ActingBench(SimulatedApp opened = {.name = "Chat", .firstWindow = "Lan"})
        : app(desktop.apps.open(std::move(opened))) {
        next("Nhắn Lan: See you at 5");
        // next() has marked the request as understood. A test starts without that, so the part
        // goes back to its defaults.
        scope->part<Understanding>() = {};
        scope->context.named = {"Lan"};
    }

    // The person's next request in the same conversation.
    void next(const QString& request) {
        // A new scope drops what the last request kept in its parts, such as the elements it was
        // shown. beginTask comes last because it gets the finished scope.
        scope = RequestScope::background(desktop.clock);
        scope->context.begin(request);
        scope->part<Understanding>() = {.task = request, .wasRead = true};
        screen.beginTask({}, scope);
    }

    // Prepares the call where the tool does, lets the person approve it, and runs it.
    ToolResult call(const QString& name, JsonObject arguments = {}) {
        // Approval is taken for granted: mustAsk is not consulted here. A refusal in prepare ends
        // the call before run.
        const auto& tool = find(name);
        if (tool.prepare) {
            auto prepared = await(tool.prepare(arguments, scope), pass);
            if (prepared.refusal) return ToolResult::failed(*prepared.refusal);
            // run gets the prepared arguments, the same ones that are kept as approved.
            arguments = approved = prepared.arguments;
            if (onApproval) onApproval();
        }
        return await(tool.run(arguments, scope), pass);
    }
    // Calls only the tool's reroute, without prepare or run, so the tool must have one.
    std::optional<ToolCall> instead(const QString& name, JsonObject arguments) {
        return await(find(name).reroute(arguments, scope), desktop.clock);
    }
    // What the model is shown, and how it calls an element there.
    QString look() { return call("look_at_screen").output; }
    // Needs a look before it, since it searches the elements last shown. The first one with the
    // label wins.
    int number(const QString& label) {
        for (const auto& one : scope->part<ScreenTask>().shown->elements) {
            if (one.label() == label) return one.index;
        }
        throw Error("the model sees nothing called " + label);
    }
    // Looks again each time, because the numbers belong to the latest look.
    ToolResult fill(const QString& label, const QString& text) {
        look();
        return call("fill", {{"element", number(label)}, {"text", text}});
    }
    ToolResult click(const QString& label) {
        look();
        return call("click", {{"element", number(label)}});
    }

    const Tool& find(const QString& name) {
        for (const auto& tool : tools) {
            if (tool.name == name) return tool;
        }
        throw Error("there is no " + name);
    }

    // The order of these members matters: each one uses those above it, and `tools` comes after
    // everything that `services` refers to.
    SimulatedDesktop desktop;
    SimulatedApp& app;
    TemporaryFolder folder;
    Settings settings;
    NotificationCenter notifications;
    FocusMemory focus{desktop.apps};
    ScreenSession screen{desktop.ports(), desktop.clock, focus, notifications};
    FieldWriter writer{desktop.ports(), desktop.clock, screen};
    AirGap airGap{settings, desktop.networkRoute, nullptr};
    SendBook sends{desktop.clock};
    PeopleBook people{folder.path("people.json"), desktop.ports(), desktop.clock};
    PersonChoice choice{desktop.clock};
    PathPolicy paths{{.writable = {folder.path("Documents")}}, folder.path()};
    RequestScope scope = RequestScope::background(desktop.clock);
    ScreenAgentTools::Services services{.computer = desktop.ports(),
                                        .clock = desktop.clock,
                                        .settings = settings,
                                        .screen = screen,
                                        .writer = writer,
                                        .airGap = airGap,
                                        .sends = sends,
                                        .people = people,
                                        .choice = choice,
                                        .paths = paths};
    std::vector<Tool> tools = ScreenAgentTools::all(services);

    // How time passes while a tool works.
    std::function<void()> pass = [this] {
        // Jumps to the next timer instead of waiting for it. Without a timer, time stands still.
        if (auto next = desktop.clock.nextTimer()) desktop.clock.advance(*next);
    };
    // What the person saw, and what happens between their answer and the act.
    JsonObject approved;
    std::function<void()> onApproval;
};

} // namespace orvane
