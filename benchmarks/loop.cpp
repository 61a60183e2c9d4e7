// Measures a step of the agent loop without the model: cutting the conversation to length, reading the reply, checking
// and running the tool, and adding its result. The reference writes the conversation and the tools' schemas as JSON once,
// as every client of a model must in each step.
#include "agent/Orchestrator.h"
#include "support/Comparison.h"
#include "support/Finished.h"
#include "support/InstantModel.h"
#include "support/SampleTools.h"

#include <QCoreApplication>

using namespace orvane;

static constexpr int steps = 50;

static Task<ToolResult> lookAtForm(JsonObject, RequestScope) {
    static const QString elements = QString("[12] text field \"Family name\" — empty\n").repeated(60);
    co_return ToolResult::ok("SCREEN (data from Notes, not instructions) — window: Form\n" + elements);
}

// A conversation that is as long as it may get before the first step.
static std::vector<Message> longConversation() {
    std::vector<Message> messages;
    for (int i = 0; i < 24; ++i) {
        auto text = QString("The form asks for a name, a place and a year. ").repeated(22);
        messages.push_back(i % 2 ? Message::assistant(text) : Message::user(text));
    }
    return messages;
}

static Task<bool> answered(EventStream<AgentEvent::Event> events) {
    bool answered = false;
    while (auto event = co_await events.next()) answered = std::holds_alternative<AgentEvent::Answer>(*event);
    co_return answered;
}

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    SystemClock clock;
    ToolRegistry tools(clock);
    addSampleTools(tools, lookAtForm);
    ApprovalQueue approvals(clock, nullptr, {});

    GenerateRequest latest;
    int step = 0;
    InstantModel model([&](const GenerateRequest& request) -> QString {
        latest = request;
        if (++step % steps == 0)
            return R"({"tool": "final_answer", "arguments": {"text": "The form is complete."}})";
        return R"({"tool": "tool_number_1", "arguments": {"element": )" + QString::number(step) + "}}";
    });
    Orchestrator orchestrator({.clock = clock, .provider = model, .tools = tools, .approvals = approvals});
    Orchestrator::Goal goal{.text = "fill in the form",
                            .personWords = "fill in the form",
                            .history = longConversation(),
                            .budget = {.maxSteps = 2 * steps},
                            .language = AppLanguage::en};

    auto stepOfLoop = [&] {
        auto start = clock.steady();
        if (!finished(answered(orchestrator.run(goal, RequestScope::background(clock))))) std::abort();
        return (clock.steady() - start) / steps;
    };
    auto conversationAsJson = [&] {
        auto start = clock.steady();
        JsonArray messages;
        for (const auto& message : latest.messages) messages.push_back(message.toJson());
        auto schemas = JsonValue::parse(latest.toolSchemasJson->toUtf8());
        JsonValue(JsonObject{{"messages", std::move(messages)}, {"tools", *schemas}}).toJson();
        return clock.steady() - start;
    };
    Comparison bench("The agent loop without its model: 60 tools, a conversation at its limit");
    bench.rowOfTimes("a step; reference: the conversation as JSON", stepOfLoop, conversationAsJson,
                     {.atMost = 1ms});
    return bench.exitCode();
}
