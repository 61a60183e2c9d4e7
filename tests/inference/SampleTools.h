// Tools with every kind of argument, the schema that holds a model to them, and what is wrong with a reply.
#pragma once

#include "tools/ToolCallGrammar.h"
#include "tools/ToolCallParser.h"

namespace orvane {

struct SampleTools {
    // Between them these take no arguments at all, strings, a fixed choice, an integer, a number,
    // a boolean and an array of arrays.
    std::vector<ToolPointer> tools{
        tool("get_time", {}),
        tool("open_app",
             {{"name", JsonSchema::string()}, {"mode", JsonSchema::choice({"front", "behind"}), false}}),
        tool("set_alarm", {{"hour", JsonSchema::integer()},
                           {"volume", JsonSchema::number(), false},
                           {"repeat", JsonSchema::boolean(), false}}),
        tool("write_table", {{"title", JsonSchema::string()},
                             {"rows", JsonSchema::array(JsonSchema::array(JsonSchema::string()))}}),
    };

    QString schema() const { return *ToolCallGrammar::schema(tools, true); }

    // Nothing for a whole and valid call.
    std::optional<QString> fault(const QString& reply) const {
        // JSON is tried before the call, so that broken JSON and sound JSON that is no call are
        // told apart. Both messages carry the whole reply.
        if (!JsonValue::parse(reply.toUtf8())) return "no JSON: " + reply;
        auto call = ToolCallParser::parse(reply);
        if (!call) return "no call: " + reply;
        // The final answer is no member of tools, so its schema comes from the grammar. Without
        // this case a correct final answer would be reported as an unknown tool.
        const Tool* called = call->name == "final_answer" ? &ToolCallGrammar::finalAnswer() : nullptr;
        for (const auto& tool : tools) {
            if (tool->name == call->name) called = tool.get();
        }
        if (!called) return "no such tool: " + reply;
        // The name goes along with the arguments, and what validate finds is handed on unchanged.
        return called->argumentSchema().validate(call->arguments, call->name);
    }

private:
    static ToolPointer tool(QString name, std::vector<ToolParameter> parameters) {
        return std::make_shared<Tool>(
            Tool{.name = name, .description = name, .parameters = std::move(parameters)});
    }
};

} // namespace orvane
