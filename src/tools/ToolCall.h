// A tool call of the model, and its result.
#pragma once

#include "base/JsonValue.h"
#include "tools/Deed.h"

#include <optional>
#include <set>

namespace orvane {

struct ToolCall {
    QString name;
    JsonObject arguments;

    // "fill(element: 3, text: Hello)": for the steps that people see.
    QString humanDescription() const;
    // For the ledger: "tool" and every argument, as texts.
    JsonObject auditDetail() const;
    bool operator==(const ToolCall&) const = default;
};

struct ToolResult {
    enum class Outcome {
        done,
        failed,
        // The person refused or did not answer.
        declined,
        // Something was sent in the person's name, and a sign confirmed it. Also a call that was started.
        sent,
        // The button was pressed, but nothing confirmed the send.
        pressedSend,
        // The send was prevented.
        notSent,
    };

    // Read by the model and the person. Code decides nothing from it, because it can hold outside text.
    QString output;
    Outcome outcome = Outcome::done;
    // Deeds beyond those that the tool's success always proves.
    std::set<Deed> deeds;
    // Whether the output holds outside text. Absent: as the tool's nature says.
    std::optional<bool> holdsOutsideText;

    bool succeeded() const {
        return outcome == Outcome::done || outcome == Outcome::sent || outcome == Outcome::pressedSend;
    }

    static ToolResult ok(QString output) { return {.output = std::move(output)}; }
    // Takes an English sentence that the model can act on.
    static ToolResult failed(QString output) { return with(Outcome::failed, std::move(output)); }
    // A failure before anything was read, or without any text that was read.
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
