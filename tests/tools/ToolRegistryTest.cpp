// From a tool's definition to its result: what the model is shown, how its calls are mended, checked and run.
#include "tools/ToolRegistry.h"

#include "support/Await.h"

#include <gmock/gmock.h>

namespace orvane {

using testing::ElementsAre;

// Stands in for the queue, which alone can make grants.
class ApprovalQueue {
public:
    // The grant carries the call itself, so invoke() runs the arguments held in the grant and
    // takes no others beside it.
    static ExecutionGrant grant(ToolCall call) {
        return {std::move(call), SecurityTier::dangerous, QDateTime::currentDateTimeUtc(),
                ExecutionGrant::Basis::person};
    }
};

static Task<ToolResult> echo(JsonObject arguments) {
    co_return ToolResult::ok(JsonValue(arguments).auditDescription());
}

// The registry and the scope are both built from the clock, so the clock has to be declared before
// them.
struct ToolRegistryTest : testing::Test {
    ManualClock clock;
    ToolRegistry registry{clock};
    RequestScope scope = RequestScope::background(clock);

    // The tool gives its arguments back as its output, so a test can read from the result which
    // arguments reached it.
    static Tool tool(const QString& name, std::vector<ToolParameter> parameters = {}) {
        return {.name = name,
                .description = "Does " + name + ".",
                .parameters = std::move(parameters),
                .run = [](JsonObject arguments, RequestScope) { return echo(std::move(arguments)); }};
    }
    // Without `allowing`, no tool is held back by its name. The names come in the registry's own
    // order.
    QString listed(SecurityTier ceiling = SecurityTier::dangerous,
                   const std::optional<ToolRegistry::Names>& allowing = {}) const {
        QString names;
        for (const auto& tool : registry.tools(ceiling, allowing, scope)) names += tool->name + " ";
        return names.trimmed();
    }
    // What the model reads: the output, or why the call was refused.
    QString outcome(Task<ToolResult> run) {
        // The clock goes along so that sleeps on it can pass while the task is awaited. A refusal
        // arrives as a ToolError, and its description stands in for the output.
        try {
            return await(std::move(run), clock).output;
        } catch (const ToolError& error) {
            return error.description;
        }
    }
    // Calls the tool without a grant, as a model's own request would.
    QString call(const QString& name, JsonObject arguments = {}) {
        return outcome(registry.invokeUnprivileged({name, std::move(arguments)}, scope));
    }
};

TEST_F(ToolRegistryTest, listsWhatTheRequestMayUse) {
    EXPECT_EQ(registry.promptSection(SecurityTier::dangerous, {}, scope), "No tools are available.");
    auto tier = SecurityTier::dangerous;
    auto web = tool("web");
    web.needsNetwork = true;
    auto alarm = tool("alarm");
    // The lambda reads `tier` by reference, so the test can change the tier after the tool is
    // registered. The registry asks for it at each listing instead of keeping the first answer.
    alarm.tierProvider = [&tier](const RequestScope&) { return tier; };
    registry.registerMissing(
        {web, alarm,
         tool("time", {{"zone", JsonSchema::string()}, {"format", JsonSchema::string(), false}})});

    EXPECT_EQ(listed(), "web alarm time");
    // alarm is still dangerous here, which is above the safe ceiling. Once its provider says safe
    // it is back, in its old place.
    EXPECT_EQ(listed(SecurityTier::safe), "web time");
    tier = SecurityTier::safe;
    EXPECT_EQ(listed(SecurityTier::safe), "web alarm time");
    // A name that no tool has is passed over in silence. The empty set on the next line allows
    // nothing, unlike an absent one, which allows everything.
    EXPECT_EQ(listed(SecurityTier::safe, ToolRegistry::Names{"time", "nothing"}), "time");
    EXPECT_EQ(listed(SecurityTier::safe, ToolRegistry::Names{}), "");
    // Losing the network takes web out of the list, and a call to it is refused. The call below
    // also has a wrong argument, yet the answer speaks of the internet, so the network is checked
    // before the arguments.
    registry.setNetworkAvailable(false);
    EXPECT_EQ(registry.promptSection(SecurityTier::safe, {}, scope),
              "AVAILABLE TOOLS:\n- alarm(): Does alarm.\n- time(zone, format?): Does time.");
    EXPECT_THAT(call("web", {{"wrong", 1}}),
                testing::ResultOf(
                    [](const QString& text) { return text.startsWith("web needs the internet"); }, true));
}

TEST_F(ToolRegistryTest, aToolAndItsCallsDescribeThemselves) {
    auto fill =
        tool("fill", {{"element", JsonSchema::integer("Its number")}, {"text", JsonSchema::string(), false}});
    // The fixed tier and the provider disagree on purpose: the schema below says "safe", so the
    // provider wins.
    fill.tier = SecurityTier::dangerous;
    fill.tierProvider = [](const RequestScope&) { return SecurityTier::safe; };
    EXPECT_EQ(
        JsonValue(fill.functionSchema(scope)).toJson(),
        R"({"type":"function","function":{"name":"fill","description":"Does fill.","parameters":)"
        R"({"type":"object","properties":{"element":{"type":"integer","description":"Its number"},"text":{"type":"string"}},)"
        R"("required":["element"],"additionalProperties":false},"x-orvane-security-tier":"safe"}})");

    // The arguments are given with text first but described with element first, so the description
    // orders them by name and does not depend on the order the model chose.
    ToolCall call{"fill", {{"text", "a b"}, {"element", 3}}};
    EXPECT_EQ(call.humanDescription(), "fill(element: 3, text: a b)");
    EXPECT_EQ(ToolCall{"look"}.humanDescription(), "look()");
    EXPECT_EQ(call.auditDetail(), (JsonObject{{"tool", "fill"}, {"element", "3"}, {"text", "a b"}}));
    // A name with a capital letter is no tier.
    EXPECT_EQ(securityTier("sensitive"), SecurityTier::sensitive);
    EXPECT_FALSE(securityTier("Safe"));
}

TEST_F(ToolRegistryTest, aNameIsTakenOnceAndKeepsItsPlace) {
    auto other = tool("b");
    other.description = "Another.";
    // Two tools here are called b. registerMissing() keeps the first and skips the second without
    // complaint, whereas add() throws on a name that is taken.
    registry.registerMissing({tool("a"), tool("b"), other});
    EXPECT_EQ(registry.tool("b")->description, "Does b.");
    EXPECT_THROW(registry.add(tool("a")), ToolError);
    // validate() hands back the tool it found. It is held across the replacement below to show
    // that a call already checked keeps the tool it was checked against.
    auto held = registry.validate({"b", {}});
    registry.add(tool("c"));
    // The replacement takes over the place of the old b, so b still comes before c, which was
    // added earlier than the replacement.
    registry.replaceOrRegister(other);
    registry.unregister("a");
    EXPECT_THAT(registry.names(), ElementsAre("b", "c"));
    EXPECT_EQ(registry.tool("b")->description, "Another.");
    EXPECT_EQ(held->description, "Does b.");
}

TEST_F(ToolRegistryTest, mendsTheSmallMistakesOfModels) {
    // The choice of parameters matters to the cases: label is the only free text, "down" is also a
    // part of "page_down", and must is the only one that is required.
    registry.add(tool("t", {{"label", JsonSchema::string(), false},
                            {"element", JsonSchema::integer(), false},
                            {"size", JsonSchema::number(), false},
                            {"deep", JsonSchema::boolean(), false},
                            {"part", JsonSchema::choice({"visible", "full", "down", "page_down"}), false},
                            {"must", JsonSchema::choice({"one", "two"})}}));
    // Argument names are mended as well as values. "element?" loses its mark unless element is
    // given too. A lone unknown string moves to label, the one free text parameter, but a second
    // unknown argument or a number in its place leaves the call as it was.
    struct Case {
        const char* given;
        const char* mended;
    };
    // A string becomes a number only if it can be read whole: "[3]" and "#3" give 3, but "3.0" is
    // no integer, twenty nines overflow, and "nan" or "1e999" have no finite value, so these stay
    // as given. A choice is found inside a phrase, as "the full window" gives "full", but "visible
    // or full" names two. An optional choice that can't be settled is dropped, as is an optional
    // null; a required one stays, so that checking the call can still report it.
    for (auto [given, mended] : std::vector<Case>{
             {R"({"element":"[3]"})", R"({"element":3})"},
             {R"({"element":" #3 "})", R"({"element":3})"},
             {R"({"element":"+3"})", R"({"element":3})"},
             {R"({"element":"3.0"})", R"({"element":"3.0"})"},
             {R"({"element":"99999999999999999999"})", R"({"element":"99999999999999999999"})"},
             {R"({"element":""})", R"({"element":""})"},
             {R"({"size":"1e3"})", R"({"size":1000.0})"},
             {R"({"size":" -.5\t"})", R"({"size":-0.5})"},
             {R"({"size":"0x10"})", R"({"size":16.0})"},
             {R"({"size":"nan"})", R"({"size":"nan"})"},
             {R"({"size":"-inf"})", R"({"size":"-inf"})"},
             {R"({"size":"1e999"})", R"({"size":"1e999"})"},
             {R"({"size":"3,5"})", R"({"size":"3,5"})"},
             {R"({"deep":" Yes "})", R"({"deep":true})"},
             {R"({"deep":"NO"})", R"({"deep":false})"},
             {R"({"part":"Full"})", R"({"part":"full"})"},
             {R"({"part":"the full window"})", R"({"part":"full"})"},
             {R"({"part":"visible or full"})", R"({})"},
             {R"({"part":"Page down"})", R"({"part":"page_down"})"},
             {R"({"part":"alt+down"})", R"({})"},
             {R"({"must":"three"})", R"({"must":"three"})"},
             {R"({"element":null,"must":null})", R"({"must":null})"},
             {R"({"element?":"4"})", R"({"element":4})"},
             {R"({"element?":4,"element":5,"x":1})", R"({"element?":4,"element":5,"x":1})"},
             {R"({"text":"Hello"})", R"({"label":"Hello"})"},
             {R"({"text":"Hello","more":"x"})", R"({"text":"Hello","more":"x"})"},
             {R"({"text":5})", R"({"text":5})"},
         }) {
        // coerced() does not throw on what it can't mend. Comparing JSON text also tells 1000.0
        // from 1000.
        auto call = registry.coerced({"t", *JsonValue::parse(given)->object()});
        EXPECT_EQ(JsonValue(call.arguments).toJson(), mended) << given;
    }
}

TEST_F(ToolRegistryTest, saysWhatIsWrongWithACall) {
    registry.add(tool("t", {{"element", JsonSchema::integer()},
                            {"rows", JsonSchema::array(JsonSchema::integer()), false},
                            {"mode", JsonSchema::choice({"fast", "slow"}), false}}));
    struct Case {
        const char* arguments;
        const char* answer;
    };
    // 3.0 passes as an integer because it has no fraction, and reaches the tool unchanged. Only
    // one fault is told per call: a missing argument comes before an unknown one, and of two
    // unknown ones alpha is named before zeta, though zeta was given first. Places in arrays count
    // from 0, so "x" is rows[2].
    for (auto [arguments, answer] : std::vector<Case>{
             {R"({"element":3.0})", R"({"element":3.0})"},
             {R"({"element":3.5})", "t: t.element should be an integer, got number"},
             {R"({"element":null})", "t: t.element should be an integer, got null"},
             {R"({"zeta":1})", "t: t.element is required"},
             {R"({"element":1,"zeta":1,"alpha":2})", "t: t.alpha is not an argument of this tool"},
             {R"({"element":1,"rows":[1,2,"x"]})", "t: t.rows[2] should be an integer, got string"},
             {R"({"element":1,"mode":"medium"})", R"(t: t.mode should be one of fast, slow, got "medium")"},
         }) {
        EXPECT_EQ(call("t", *JsonValue::parse(arguments)->object()), answer);
    }
    EXPECT_EQ(call("u"), "There is no tool called \"u\".");
}

TEST_F(ToolRegistryTest, whatNeedsApprovalRunsOnlyUnderAGrant) {
    // "post" below is not among these choices and "recipients" is not a parameter at all. Both
    // pass under a grant only because preparedKeys lists them.
    auto send = tool("send", {{"kind", JsonSchema::choice({"email", "call"}), false}});
    send.tier = SecurityTier::dangerous;
    send.preparedKeys = {"kind", "recipients"};
    registry.add(send);
    EXPECT_EQ(call("send"), "send requires approval and was invoked without a grant.");

    // The preparation adds arguments, and values that the model may not give.
    ToolCall prepared{"send", {{"kind", "post"}, {"recipients", "Lan"}}};
    EXPECT_EQ(outcome(registry.invoke(ApprovalQueue::grant(prepared), scope)),
              R"({"kind":"post","recipients":"Lan"})");
    // The same call fails here, since validate() sees no grant and so allows no prepared values.
    EXPECT_THROW(registry.validate(prepared), ToolError);
    // A grant does not open the tool to everything: a key that is neither a parameter nor in
    // preparedKeys is still refused.
    prepared.arguments.set("other", 1);
    EXPECT_EQ(outcome(registry.invoke(ApprovalQueue::grant(prepared), scope)),
              "send: send.other is not an argument of this tool");
}

// Wraps a call in the task type that reroute must return. The call is taken by value, so it lives
// in the coroutine's own frame.
static Task<std::optional<ToolCall>> propose(ToolCall call) { co_return call; }

TEST_F(ToolRegistryTest, aCallIsReroutedOnlyToOneThatMustBeApproved) {
    // The reroute lambda reads this by reference, so one registered tool can propose a different
    // target each time.
    QString target;
    auto click = tool("click");
    click.reroute = [&](JsonObject arguments, RequestScope) {
        return propose({target, std::move(arguments)});
    };
    auto send = tool("send");
    send.tier = SecurityTier::dangerous;
    registry.registerMissing({click, send, tool("look")});
    auto rerouted = [&](const QString& to) {
        target = to;
        return await(registry.rerouted({"click", {{"element", 3}}}, scope));
    };
    EXPECT_EQ(rerouted("send"), (ToolCall{"send", {{"element", 3}}}));
    // None of these is a valid target: look and click need no approval, and missing is not
    // registered.
    for (auto to : {"look", "click", "missing"}) EXPECT_FALSE(rerouted(to)) << to;
    // look has no reroute of its own, so there is nothing to propose.
    EXPECT_FALSE(await(registry.rerouted({"look", {}}, scope)));
}

// A tool that works for a while, asks the person in between if it is told to, and hears when it must stop.
static Task<ToolResult> done() { co_return ToolResult::ok("done"); }

// The tests fill this by position, as in {clock, 1s, 90s} for the clock, the work and the asking,
// so the order of the first three fields matters.
struct SlowTool {
    ManualClock& clock;
    Duration work;
    Duration asking{0};
    bool stopped = false;
    // A deaf tool still records that it was told to stop, but sleeps on to the end of its work.
    bool deaf = false;

    Task<ToolResult> run(RequestScope scope) {
        // This listens to the real token even when the tool is deaf. It runs inside request_stop()
        // itself, and at once if the stop came before it was set up.
        std::stop_callback onStop(scope.stop, [this] { stopped = true; });
        // A default stop_token has no source behind it, so a sleep given this one is never cut
        // short.
        auto stop = deaf ? std::stop_token() : scope.stop;
        if (asking > 0s) {
            // The wait lasts as long as this object lives. The braces end it before the work
            // begins, so only the asking is taken off the tool's time.
            auto waiting = scope->waits.begin();
            co_await clock.sleep(asking, stop);
        }
        co_await clock.sleep(work, stop);
        co_return ToolResult::ok("done");
    }
    // The tool keeps a pointer to this object, which must therefore outlive every run, also one
    // that goes on after its timeout.
    Tool tool(Duration timeout) {
        return {.name = "slow", .timeout = timeout, .run = [this](JsonObject, RequestScope scope) {
                    return run(std::move(scope));
                }};
    }
};

TEST_F(ToolRegistryTest, aToolComesAndGoesWithASetting) {
    bool isSet = false;
    // isOffered is asked anew for each call and listing, so the tool appears when the setting
    // changes without being registered again. Until then it answers just like a name that does not
    // exist.
    registry.add({.name = "play",
                  .isOffered = [&] { return isSet; },
                  .run = [](JsonObject, RequestScope) { return done(); }});
    EXPECT_EQ(call("play"), "There is no tool called \"play\".");
    EXPECT_EQ(registry.promptSection(SecurityTier::safe, {}, scope), "No tools are available.");
    isSet = true;
    EXPECT_EQ(call("play"), "done");
}

TEST_F(ToolRegistryTest, whatCouldGoOnlineAsksTheGateFirst) {
    // The gate is closed, so the tool is never run. The phrase in canGoOnline is what the refusal
    // names, and it comes back as a failed result, not as an exception.
    ToolRegistry sealed(clock, NetworkGate::closed());
    sealed.add({.name = "automate", .canGoOnline = "running Shortcuts", .run = [](JsonObject, RequestScope) {
                    return done();
                }});
    auto result = await(sealed.invokeUnprivileged({"automate", {}}, scope), clock);
    EXPECT_FALSE(result.succeeded());
    EXPECT_TRUE(result.output.startsWith("Air-gapped: running Shortcuts")) << qPrintable(result.output);
}

TEST_F(ToolRegistryTest, aLateToolIsToldAndItsResultDropped) {
    SlowTool slow{clock, 5s};
    // The call gives up at 1.5 s, told as "1 s" because whole seconds are cut off, while the deaf
    // tool works until 5 s. Waiting 1 s more reaches only 2.5 s, so the registry is still busy;
    // waiting up to 10 s gets past the end of the work.
    registry.add(slow.tool(1500ms));
    slow.deaf = true;
    EXPECT_EQ(call("slow"), "timed out after 1 s");
    EXPECT_TRUE(slow.stopped);
    EXPECT_FALSE(await(registry.waitUntilIdle(scope, 1s), clock));
    EXPECT_TRUE(await(registry.waitUntilIdle(scope, 10s), clock));

    // A timeout below one second is told in milliseconds. With 6 s the 5 s of work fit, so the
    // result is kept.
    registry.replaceOrRegister(slow.tool(250ms));
    EXPECT_EQ(call("slow"), "timed out after 250 ms");
    registry.replaceOrRegister(slow.tool(6s));
    EXPECT_EQ(call("slow"), "done");
}

TEST_F(ToolRegistryTest, waitingForThePersonDoesNotCount) {
    // The run takes 91 s in all against a timeout of 2 s, but the 90 s of asking don't count,
    // which leaves 1 s. With 3 s of work the limit is passed, however long the person took.
    SlowTool slow{clock, 1s, 90s};
    registry.add(slow.tool(2s));
    EXPECT_EQ(call("slow"), "done");
    EXPECT_EQ(scope->waits.total(), 90s);
    slow.work = 3s;
    EXPECT_EQ(call("slow"), "timed out after 2 s");
}

TEST_F(ToolRegistryTest, aStopReachesTheToolAtOnce) {
    SlowTool slow{clock, 5s};
    registry.add(slow.tool(10s));
    std::stop_source stop;
    // The task is already running before it is awaited, so the tool is listening when the stop
    // comes.
    auto run = registry.invokeUnprivileged({"slow", {}}, scope.with(stop.get_token()));
    EXPECT_FALSE(slow.stopped);
    stop.request_stop();
    // Nothing has been awaited and the clock has not moved: the stop reached the tool within
    // request_stop().
    EXPECT_TRUE(slow.stopped);
    EXPECT_THROW(await(std::move(run)), Cancelled);
    EXPECT_TRUE(await(registry.waitUntilIdle(scope, 1s)));
}

} // namespace orvane
