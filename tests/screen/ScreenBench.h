// The screen session of one request, on a simulated desktop with one app.
#pragma once

#include "desktop/SimulatedDesktop.h"
#include "screen/ScreenSession.h"
#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

class ScreenBench : public testing::Test {
protected:
    SnapshotPointer look(ScreenSession::WebContent content = ScreenSession::WebContent::asItIs) {
        return await(screen.look(scope, content), desktop.clock);
    }
    // The text without its first line, or why there is none.
    QString seen(int mostCharacters = 6000) {
        try {
            return look()->rendered(mostCharacters).section('\n', 1);
        } catch (const ScreenFailure& failure) {
            return failure.description;
        }
    }
    UINode node(const QString& title) {
        auto now = look();
        for (const auto& element : now->elements) {
            if (element.title == title) return element.node;
        }
        throw Error("Nothing is called " + title);
    }
    // Everything that goes on by itself comes to its end.
    void rest() {
        settle();
        while (auto next = desktop.clock.nextTimer()) {
            desktop.clock.advance(*next);
            settle();
        }
    }

    SimulatedDesktop desktop;
    SimulatedApp& app = desktop.apps.open({.name = "Chat", .firstWindow = "Lan"});
    NotificationCenter notifications;
    FocusMemory focus{desktop.apps};
    ScreenSession screen{desktop.ports(), desktop.clock, focus, notifications};
    RequestScope scope = RequestScope::background(desktop.clock);
};

} // namespace orvane
