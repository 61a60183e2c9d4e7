#include "agent/ConversationScript.h"
#include "agent/LoopPrompt.h"
#include "base/Files.h"
#include "tools/TaskPlan.h"

#include "support/Await.h"

#include <QRegularExpression>

#include <gtest/gtest.h>

namespace orvane {

// The loop with everything around it scripted, and the person answering as the conversation says.
struct AgentLoopTest : testing::Test {
    ManualClock clock;
    RequestTrace trace;
    ToolRegistry tools{clock};
    ApprovalQueue approvals{clock, nullptr, {}};
    ScriptedProvider model{clock};

    std::vector<QString> play(const Conversation& conversation) {
        tools.registerMissing(conversation.tools(clock));
        tools.registerMissing({TaskPlan::markStepTool(), ToolFocus::expandTool()});
        for (const auto& reply : conversation.model) model.add(reply);

        std::vector<QString> events;
        std::stop_source stop;
        auto scope = RequestScope{std::make_shared<Request>(clock, trace, trace.begin("typed", clock.now())),
                                  stop.get_token()};
        scope->context.begin(conversation.person, {});
        auto& plan = scope->part<TaskPlan>();
        plan.onProgress = [&](const QString& text) {
            events.push_back(describe(AgentEvent::Progress{text}));
        };
        plan.start(conversation.plan, conversation.person);

        Orchestrator orchestrator(
            {.clock = clock, .provider = model, .tools = tools, .approvals = approvals});
        auto running = orchestrator.run({.text = conversation.person + plan.briefing(),
                                         .personWords = conversation.person,
                                         .budget = conversation.budget,
                                         .language = conversation.language},
                                        scope);
        auto decisions = conversation.decisions;
        await(read(std::move(running), events,
                   [&](const QString& event) {
                       if (event == conversation.stopsAt) stop.request_stop();
                       if (event.startsWith("asks for ") && !decisions.empty()) {
                           decide(decisions.front());
                           decisions.erase(decisions.begin());
                       }
                   }),
              clock);
        EXPECT_TRUE(await(orchestrator.waitUntilStopped(1s), clock));
        return events;
    }

    void decide(const Conversation::Decision& decision) {
        auto id = approvals.pending().front().id;
        if (decision.kind == Conversation::Decision::Kind::approves) approvals.approve(id, "test");
        if (decision.kind == Conversation::Decision::Kind::refuses) approvals.deny(id, decision.reason);
    }

    static Task<> read(EventStream<AgentEvent::Event> stream, std::vector<QString>& events,
                       std::function<void(const QString&)> onEvent) {
        while (auto event = co_await stream.next()) {
            auto text = describe(*event);
            if (text.isEmpty()) continue;
            events.push_back(text);
            onEvent(text);
        }
    }
};

void PrintTo(const Conversation& conversation, std::ostream* out) {
    *out << conversation.title.toStdString();
}

struct Conversations : AgentLoopTest, testing::WithParamInterface<Conversation> {
    static std::vector<Conversation> all() {
        return Conversation::read(
            QString::fromUtf8(Files::read(TEST_DATA "/conversations.txt").value_or("")));
    }
};

TEST_P(Conversations, goAsWritten) {
    EXPECT_EQ(play(GetParam()), GetParam().events);
    EXPECT_EQ(model.left(), 0u);
}

INSTANTIATE_TEST_SUITE_P(
    Script, Conversations, testing::ValuesIn(Conversations::all()), [](const auto& info) {
        return info.param.title.toStdString().empty()
                   ? std::string("none")
                   : std::string(
                       QString(info.param.title).replace(QRegularExpression("[^A-Za-z0-9]+"), "_").toUtf8());
    });

static Task<Tool::Preparation> breakDown() {
    throw Error("the disk is gone");
    co_return {};
}

static Task<std::optional<ToolCall>> breakDownToo() {
    throw Error("the disk is gone");
    co_return {};
}

TEST_F(AgentLoopTest, aToolThatBreaksDownLeavesNoRequestWithoutAnEnd) {
    auto conversation = Conversation::read("== A broken tool\n"
                                           "person: read it\n"
                                           "model calls read_file\n"
                                           "model answers: The file cannot be read.")
                            .front();
    Tool broken{.name = "read_file", .description = "Reads.", .prepare = [](JsonObject, RequestScope) {
                    return breakDown();
                }};
    tools.add(broken);
    EXPECT_EQ(play(conversation), (std::vector<QString>{"read_file fails: the disk is gone",
                                                        "answers: The file cannot be read."}));
    broken.reroute = [](JsonObject, RequestScope) { return breakDownToo(); };
    tools.replaceOrRegister(broken);
    EXPECT_EQ(play(conversation), std::vector<QString>{"gives up: The request broke off: the disk is gone"});
}

TEST_F(AgentLoopTest, theSameToolsGiveTheSameBytes) {
    Tool late{.name = "web_answer", .description = "Searches the web.", .run = {}};
    tools.registerMissing({ToolFocus::expandTool(), TaskPlan::markStepTool()});
    auto scope = RequestScope::background(clock);
    auto write = [&] {
        return LoopPrompt::write(tools, SecurityTier::dangerous, {}, AppLanguage::vi, {}, scope);
    };
    auto first = write(), second = write();
    EXPECT_EQ(first.system, second.system);
    EXPECT_EQ(first.toolSchemasJson, second.toolSchemasJson);
    EXPECT_EQ(first.grammar, second.grammar);
    EXPECT_TRUE(first.system.endsWith(replyRule(AppLanguage::vi)));
    tools.add(late);
    EXPECT_NE(write().system, first.system);
}

} // namespace orvane
