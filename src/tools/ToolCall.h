// What the model asks for, and what it gets back.
#pragma once

#include "base/JsonValue.h"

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
    QString output;
    bool succeeded = true;
    // Nothing that others wrote stands in it, whatever the tool reads otherwise.
    bool isOwnWords = false;

    static ToolResult ok(QString output) { return {std::move(output), true}; }
    // An English sentence on which the model can act.
    static ToolResult failed(QString output) { return {std::move(output), false}; }
    // Before anything was read, or without a word of it.
    static ToolResult failedUnread(QString output) { return {std::move(output), false, true}; }
    bool operator==(const ToolResult&) const = default;
};

} // namespace orvane
