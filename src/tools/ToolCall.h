// What the model asks for, and what it gets back.
#pragma once

#include "base/JsonValue.h"
#include "tools/Deed.h"

#include <optional>
#include <set>

namespace orvane {

struct ToolCall {
    QString name;
    JsonObject arguments;

    // "fill(element: 3, text: Hello)": for the steps that people watch.
    QString humanDescription() const;
    // For the ledger: "tool" and every argument, as texts.
    JsonObject auditDetail() const;
    bool operator==(const ToolCall&) const = default;
};

struct ToolResult {
    enum class Outcome {
        done,
        failed,
        // The person said no, or did not answer.
        declined,
        // Something went out in the person's name, and a sign of it was seen. A call that was started too.
        sent,
        // The button was pressed, and no certain sign came.
        pressedSend,
        // It was kept from going: nothing went out.
        notSent,
    };

    // For the model, and for the person to read. Nothing is decided by it: it can hold what others wrote.
    QString output;
    Outcome outcome = Outcome::done;
    // Beyond what a success of its tool always proves.
    std::set<Deed> deeds;
    // What others wrote stands in it, or certainly does not; absent: as its tool's nature says.
    std::optional<bool> holdsOutsideText;

    bool succeeded() const {
        return outcome == Outcome::done || outcome == Outcome::sent || outcome == Outcome::pressedSend;
    }

    static ToolResult ok(QString output) { return {.output = std::move(output)}; }
    // An English sentence on which the model can act.
    static ToolResult failed(QString output) { return with(Outcome::failed, std::move(output)); }
    // Before anything was read, or without a word of it.
    static ToolResult failedUnread(QString output) {
        auto result = failed(std::move(output));
        result.holdsOutsideText = false;
        return result;
    }
    static ToolResult declined(QString output) { return with(Outcome::declined, std::move(output)); }
    static ToolResult with(Outcome outcome, QString output) {
        return {.output = std::move(output), .outcome = outcome};
    }
    bool operator==(const ToolResult&) const = default;
};

} // namespace orvane
