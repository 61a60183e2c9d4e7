// Runs tools as the agent loop does, on a simulated desktop: prepared, approved, and the answer as one text.
#pragma once

#include "desktop/SimulatedDesktop.h"
#include "screen/WorkingApp.h"
#include "support/Await.h"
#include "tools/Tool.h"

#include <gtest/gtest.h>

namespace orvane {

class ToolBench : public testing::Test {
protected:
    // What the tool answers; "Refused: " before a preparation that ended the call, "Failed: " before a failure and
    // "Error: " before what it threw.
    QString call(const Tool& tool, JsonObject arguments = {}) {
        if (tool.prepare) {
            auto prepared = prepare(tool, arguments);
            if (prepared.refusal) return "Refused: " + *prepared.refusal;
            arguments = prepared.arguments;
        }
        return run(tool, arguments);
    }
    Tool::Preparation prepare(const Tool& tool, JsonObject arguments) {
        try {
            return await(tool.prepare(arguments, scope), desktop.clock);
        } catch (const Error& error) {
            return Tool::Preparation::refused(error.description);
        }
    }
    QString run(const Tool& tool, JsonObject arguments = {}) {
        try {
            auto result = await(tool.run(arguments, scope), desktop.clock);
            return (result.succeeded() ? "" : "Failed: ") + result.output;
        } catch (const Error& error) {
            return "Error: " + error.description;
        }
    }

    SimulatedDesktop desktop;
    Platform computer = desktop.ports();
    RequestScope scope = RequestScope::background(desktop.clock);
};

} // namespace orvane
