#include "agent/AgentLoop.h"

#include "agent/ConversationLength.h"
#include "agent/Identity.h"
#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "request/SendPress.h"
#include "tools/FormatLeak.h"
#include "tools/ReplyCleaner.h"
#include "tools/TaskPlan.h"
#include "tools/ToolCallGrammar.h"
#include "tools/ToolCallParser.h"
#include "tools/WorkflowCompletionValidator.h"

namespace orvane {

using Outcome = AuditLedger::Outcome;

namespace {

constexpr Duration longestStep = 120s;
constexpr Duration betweenDrafts = 80ms;

// Tools that only read: an answer after them can finish the reading steps of a plan.
const std::set<QString>& readingTools() {
    static const std::set<QString> tools{
        "look_at_screen", "look_closely",   "read_window",        "scroll",        "read_file",
        "list_files",     "table_query",    "web_answer",         "read_web_page", "read_clipboard",
        "list_events",    "list_reminders", "list_scheduled_jobs"};
    return tools;
}

bool changesSomething(const QString& tool) {
    return !readingTools().contains(tool) && !TaskPlan::isLookingTool(tool) && tool != "expand_tools";
}

// The same for the same call, however the model ordered its arguments.
QString signatureOf(const ToolCall& call) {
    std::vector<QString> arguments;
    for (const auto& [key, value] : call.arguments) arguments.push_back(key + "=" + value.auditDescription());
    std::sort(arguments.begin(), arguments.end());
    return call.name + "|" + Text::joined(arguments, "&");
}

// The answer in the arguments of a "final_answer", under whatever key the model put it.
QString answerOf(const JsonObject& arguments) {
    for (auto* key : {"text", "answer", "content", "response", "message"}) {
        auto text = arguments[key].stringValue();
        if (text && !text->trimmed().isEmpty()) return *text;
    }
    return arguments.size() == 1 ? arguments.begin()->value.stringValue().value_or("") : QString();
}

bool declined(const QString& output) {
    return output.startsWith("The user declined") || output.startsWith("The user did not answer");
}

// A preparation that breaks down refuses the call, and says why.
Task<Tool::Preparation> prepared(ToolPointer tool, JsonObject arguments, RequestScope scope) {
    try {
        co_return co_await tool->prepare(std::move(arguments), std::move(scope));
    } catch (const std::exception& error) {
        co_return Tool::Preparation::refused(describe(error));
    }
}

// Reads the model's reply to its end, and reports the answer in it as far as it has come.
Task<QString> readReply(EventStream<InferenceEvent> stream, Clock& clock, EventSink<AgentEvent::Event> events,
                        std::stop_token stop) {
    QString reply;
    auto lastDraft = clock.steady();
    while (auto event = co_await stream.next(stop)) {
        if (event->kind == InferenceEvent::Kind::restart) reply.clear();
        if (event->kind != InferenceEvent::Kind::token) continue;
        reply += event->text;
        if (clock.steady() - lastDraft < betweenDrafts) continue;
        lastDraft = clock.steady();
        if (auto draft = ToolCallParser::partialAnswer(ReplyCleaner::withoutThinking(reply))) {
            events.send(AgentEvent::AnswerDraft{*draft});
        }
    }
    co_return reply;
}

} // namespace

AgentLoop::AgentLoop(Orchestrator::Services services, Orchestrator::Goal goal, RequestScope scope,
                     EventSink<AgentEvent::Event> events)
    : m_services(std::move(services)),
      m_goal(std::move(goal)),
      m_scope(std::move(scope)),
      m_events(std::move(events)),
      m_started(m_services.clock.steady()),
      m_waitedBefore(m_scope->waits.total()),
      m_shown(m_goal.focus) {}

// Whatever happens, the request has a last event.
Task<> AgentLoop::run() {
    try {
        co_await takeSteps();
    } catch (const Cancelled&) {
        end(AgentEvent::Failed{"Cancelled."});
    } catch (const std::exception& error) {
        end(AgentEvent::Failed{"The request broke off: " + describe(error)});
    }
}

Task<> AgentLoop::takeSteps() {
    m_scope->part<TaskPlan>().onProgress = [events = m_events](const QString& text) {
        events.send(AgentEvent::Progress{text});
    };
    writePrompt();
    m_history.insert(m_history.end(), m_goal.history.begin(), m_goal.history.end());
    m_history.push_back(Message::user(m_goal.language ? m_goal.text + "\n\n" + replyReminder(*m_goal.language)
                                                      : m_goal.text));

    for (m_step = 0; m_step < m_goal.budget.maxSteps; ++m_step) {
        if (m_scope.stop.stop_requested()) co_return end(AgentEvent::Failed{"Cancelled."});
        if (elapsed() > m_goal.budget.maxDuration) co_return end(AgentEvent::Failed{outOfTime()});
        if (m_step > 0 && isLastStep()) {
            m_history.push_back(
                Message::user("This is your last step. Call final_answer now and say what was done."));
        }

        auto reply = co_await askModel();
        if (m_ended) co_return;
        if (!reply) continue;

        auto call = readCall(*reply);
        if (!call) {
            askForValidJson(*reply);
        } else if (call->name == ToolCallGrammar::finalAnswer().name) {
            co_await considerAnswer(*reply, *call);
        } else {
            m_lastProse.reset();
            co_await takeToolTurn(*reply, *call);
        }
        if (m_ended) co_return;
    }
    end(AgentEvent::Failed{"Stopped after " + QString::number(m_goal.budget.maxSteps)
                           + " steps without reaching an answer."
                           + WorkflowCompletionValidator::completedStepsSummary(m_completedSteps)});
}

void AgentLoop::end(AgentEvent::Event last) {
    if (!std::exchange(m_ended, true)) m_events.send(std::move(last));
}

Duration AgentLoop::elapsed() const {
    return m_services.clock.steady() - m_started - (m_scope->waits.total() - m_waitedBefore);
}

QString AgentLoop::outOfTime() const {
    return "Ran out of time after " + QString::number(m_step) + " steps.";
}

// The prompt is the first message; it changes only with the tools that are shown.
void AgentLoop::writePrompt() {
    m_prompt = LoopPrompt::write(m_services.tools, m_goal.ceiling, m_shown, m_goal.language,
                                 m_services.creators, m_scope);
    if (m_history.empty()) m_history.emplace_back();
    m_history.front() = Message::system(m_prompt.system);
}

// ---- The model's turn

Task<std::optional<AgentLoop::Reply>> AgentLoop::askModel() {
    auto& clock = m_services.clock;
    auto left = m_goal.budget.maxDuration - elapsed();
    auto began = clock.steady();
    RequestTrace::Model call{.purpose = "step"};
    for (const auto& message : m_history) call.charsIn += Text::length(message.content);

    GenerateRequest request{.messages = m_history,
                            .toolSchemasJson = m_prompt.toolSchemasJson,
                            .jsonSchema = m_prompt.grammar,
                            .maxTokens = 512,
                            .answerMaxTokens = 2048,
                            .temperature = m_temperature};
    std::exception_ptr failure;
    QString reply;
    try {
        reply = co_await Deadline::run(
            clock, std::min(left, longestStep), m_scope.stop, [&](std::stop_token stop) {
                return readReply(m_services.provider.generate(std::move(request), m_scope.with(stop)), clock,
                                 m_events, stop);
            });
    } catch (const Cancelled&) {
        end(AgentEvent::Failed{"Cancelled."});
        co_return std::nullopt;
    } catch (const std::exception&) {
        failure = std::current_exception();
    }
    call.seconds = seconds(clock.steady() - began);
    call.charsOut = Text::length(reply);

    if (!failure) {
        m_scope->model(call);
        co_return ReplyCleaner::withoutThinking(reply);
    }
    try {
        std::rethrow_exception(failure);
    } catch (const DeadlineExceeded&) {
        m_scope->note("a step took too long and was stopped");
        m_scope->model(call);
        if (left <= longestStep) {
            end(AgentEvent::Failed{outOfTime()});
        } else {
            say("(a step took too long and was stopped)");
            m_history.push_back(
                Message::user("Your last reply took too long. Reply with one short JSON tool call."));
        }
    } catch (const std::exception& error) {
        end(AgentEvent::Failed{"The model did not answer: " + describe(error)});
    }
    co_return std::nullopt;
}

std::optional<ToolCall> AgentLoop::readCall(const Reply& reply) const {
    auto call = ToolCallParser::parse(reply);
    if (!call) call = ToolCallParser::cutOffAnswer(reply);
    return call ? std::optional(m_services.tools.coerced(std::move(*call))) : std::nullopt;
}

// Prose is no call. Once it is asked for properly; should that fail as well, the prose was the answer.
void AgentLoop::askForValidJson(const Reply& reply) {
    if (!reply.isEmpty()) say(reply);
    if (m_lastProse) return end(AgentEvent::Answer{*m_lastProse});
    if (!reply.isEmpty() && !reply.contains('{') && !looksLikeFormatLeak(reply, m_goal.personWords)) {
        m_lastProse = reply;
    }
    sendBack(reply,
             R"(Output only valid JSON matching {"tool": "final_answer", "arguments": {"text": "..."}} or )"
             R"({"tool": "<tool_name>", "arguments": {...}}.)");
}

void AgentLoop::sendBack(const Reply& reply, const QString& message) {
    m_history.push_back(Message::assistant(reply));
    m_history.push_back(Message::user(message));
}

void AgentLoop::addExchange(const Reply& reply, const ToolCall& call, const QString& result) {
    m_history.push_back(Message::assistant(reply));
    m_history.push_back(Message::toolResult(result, call.name));
}

// ---- A tool's turn

Task<> AgentLoop::takeToolTurn(Reply reply, ToolCall call) {
    if (auto reason = whyNotOffered(call)) {
        co_await record(call, Outcome::blocked, *reason);
        co_return addExchange(reply, call, *reason);
    }
    if (auto safer = co_await m_services.tools.rerouted(call, m_scope)) call = *safer;

    ToolPointer tool;
    try {
        tool = m_services.tools.validate(call);
    } catch (const ToolError& error) {
        say(error.description);
        co_return addExchange(reply, call, error.description);
    }
    if (tool->effectiveTier(m_scope) > m_goal.ceiling) {
        auto reason = call.name + " is not available in this session.";
        co_await record(call, Outcome::blocked, reason);
        co_return addExchange(reply, call, reason);
    }
    if (m_sendDeclined && call.name == "propose_send") {
        QString reason =
            "Not asked again: the person already said no to sending in this request. Answer that nothing "
            "was sent.";
        m_events.send(AgentEvent::ToolFinished{call, ToolResult::failed(reason)});
        co_return addExchange(reply, call, reason);
    }
    switch (checkRepetition(reply, call)) {
    case Repetition::fine:
        break;
    case Repetition::warned:
        co_return;
    case Repetition::stopped:
        co_await record(call, Outcome::blocked, "circuit-breaker stopped repeated identical call");
        co_return;
    }

    auto [acted, result] = co_await act(call, tool);
    if (!result) co_return end(AgentEvent::Failed{"Cancelled."});

    m_toolRuns.push_back({acted, *result});
    m_scope->part<TaskPlan>().noteFinished(acted.name, result->succeeded);
    m_events.send(AgentEvent::ToolFinished{acted, *result});
    m_honesty.note(acted, *result);
    if (acted.name == "propose_send") noteSend(result->output);
    if (result->succeeded) {
        m_completedSteps.push_back(acted.name);
        m_readAnything |= readingTools().contains(acted.name);
        if (acted.name == "expand_tools") widenTools(acted);
        if (changesSomething(acted.name)) {
            std::erase_if(m_repeats, [&](const auto& entry) { return entry.second.tool != call.name; });
        }
    }

    if (result->output.contains(ConversationLength::screenMarker))
        ConversationLength::collapseOldScreens(m_history);
    addExchange(reply, acted, result->output);
    ConversationLength::compactHistory(m_history, m_services.historyLimit);
    m_temperature = 0;
}

// A reply that no grammar held can name a tool that was not shown.
std::optional<QString> AgentLoop::whyNotOffered(const ToolCall& call) const {
    if (!m_shown || m_shown->contains(call.name) || !m_services.tools.tool(call.name)) return {};
    return call.name + " is not among the tools shown. Call expand_tools with its category first.";
}

// A model that asks for the same thing again and again is told so once, then stopped. The counts begin anew when
// another tool has changed something: to look again is then the right thing to do.
AgentLoop::Repetition AgentLoop::checkRepetition(const Reply& reply, const ToolCall& call) {
    auto& repeats = m_repeats[signatureOf(call)];
    repeats.tool = call.name;
    int count = ++repeats.count;
    int limit = call.name == "scroll" ? 4 : 3;
    if (count > limit) {
        end(AgentEvent::Failed{"Stopped after repeating " + call.name + " " + QString::number(count)
                               + " times without progress."
                               + WorkflowCompletionValidator::completedStepsSummary(m_completedSteps)});
        return Repetition::stopped;
    }
    if (count < limit || isLastStep()) return Repetition::fine;
    say("(prevented duplicate " + call.name + " loop)");
    addExchange(reply, call,
                "Repeated identical call (" + call.humanDescription()
                    + ") detected. Do not repeat the exact same arguments; try a different element/approach "
                      "or answer "
                      "the user with final_answer.");
    m_temperature = 0.35;
    return Repetition::warned;
}

Task<AgentLoop::Acted> AgentLoop::act(ToolCall call, ToolPointer tool) {
    if (tool->prepare) {
        auto preparation = co_await prepared(tool, call.arguments, m_scope);
        if (preparation.refusal) {
            co_await record(call, Outcome::blocked, *preparation.refusal);
            co_return {call, ToolResult::failed(*preparation.refusal)};
        }
        call.arguments = std::move(preparation.arguments);
    }

    auto tier = tool->effectiveTier(m_scope);
    if (!requiresApproval(tier)) {
        m_events.send(AgentEvent::ToolStarted{call});
        auto running = m_services.tools.invokeUnprivileged(call, m_scope);
        auto result = co_await invoke(call, std::move(running));
        co_return {call, result};
    }

    auto waiting = m_scope->waits.begin();
    ApprovalQueue::Terms terms{
        .allowedChannels = tool->approvalChannels, .onQueued = [this](const ApprovalQueue::Pending& pending) {
            m_events.send(AgentEvent::AwaitingApproval{pending.call, pending.id,
                                                       pending.readyAt - m_services.clock.steady()});
        }};
    auto decision = co_await m_services.approvals.request(call, tier, std::move(terms), m_scope.stop);
    waiting.end();

    if (m_scope.stop.stop_requested()) co_return {call, std::nullopt};
    if (auto* denied = std::get_if<ApprovalQueue::Denied>(&decision)) {
        co_return {call, ToolResult::failed("The user declined: " + denied->reason)};
    }
    if (std::holds_alternative<ApprovalQueue::TimedOut>(decision)) {
        co_return {call, ToolResult::failed("The user did not answer, so nothing was done.")};
    }
    m_events.send(AgentEvent::ToolStarted{call});
    auto running = m_services.tools.invoke(std::get<ExecutionGrant>(decision), m_scope);
    auto result = co_await invoke(call, std::move(running));
    co_return {call, result};
}

// What a running tool gives, written down. Everything that goes wrong is a result that the model can read, and so is a
// stop: the person sees what became of the step.
Task<ToolResult> AgentLoop::invoke(ToolCall call, Task<ToolResult> running) {
    ToolResult result;
    try {
        result = co_await running;
    } catch (const std::exception& error) {
        result = ToolResult::failed(describe(error));
    }
    // From the press on, "failed" would be a lie and would have the model send it twice.
    auto& press = m_scope->part<SendPress>();
    if (std::exchange(press.pressed, false) && !result.succeeded) {
        result = ToolResult::ok(
            "PRESSED SEND, NOT CONFIRMED: Orvane pressed the button but saw no sign it went. Tell "
            "the person to check.");
    }
    m_scope->context.noteResult(call.name, result.output, result.succeeded,
                                call.arguments["path"].stringValue().value_or(""));
    auto outcome = result.succeeded ? Outcome::succeeded : Outcome::failed;
    co_await record(call, outcome, result.output);
    co_return result;
}

void AgentLoop::noteSend(const QString& output) {
    for (auto* concluded : {"SENT", "PRESSED SEND", "CALL STARTED", "NOT SENT"}) {
        m_sendConcluded |= output.startsWith(concluded);
    }
    m_sendDeclined |= declined(output);
    m_sendConcluded |= declined(output);
}

void AgentLoop::widenTools(const ToolCall& call) {
    auto wider = ToolFocus::expanded(m_shown, call.arguments["category"].stringValue().value_or("all"));
    if (wider == m_shown) return;
    m_shown = wider;
    writePrompt();
}

// ---- An answer's way to the person

Task<> AgentLoop::considerAnswer(Reply reply, ToolCall call) {
    auto answer = answerOf(call.arguments);
    bool unusable = co_await isNoRealAnswer(reply, call, answer);
    if (unusable) co_return;

    if (!isLastStep()) {
        bool didItsWork = co_await finishedLetterInstead(reply);
        if (didItsWork) co_return;
    }
    if (auto message = whatIsStillToDo(answer)) co_return sendBack(reply, *message);
    if (auto message = whatIsNotTrue(answer)) co_return sendBack(reply, *message);

    co_await record(call, Outcome::succeeded, "answered");
    end(AgentEvent::Answer{answer});
}

// Empty answers, answers about the reply format, and answers in which the model takes itself for another. True when
// the answer was dealt with here.
Task<bool> AgentLoop::isNoRealAnswer(Reply reply, ToolCall call, QString answer) {
    bool isLeak = looksLikeFormatLeak(answer, m_goal.personWords);
    auto prose = std::exchange(m_lastProse, std::nullopt);
    if (isLeak && prose) {
        say("(recovered plain-text answer from JSON-format apology)");
        co_await record(call, Outcome::succeeded, "answered (recovered prose)");
        end(AgentEvent::Answer{*prose});
        co_return true;
    }
    if (answer.trimmed().isEmpty()) {
        sendBack(reply, R"(final_answer needs the answer in "text": )"
                        R"({"tool": "final_answer", "arguments": {"text": "..."}})");
        co_return true;
    }
    if (isLeak && !isLastStep() && !std::exchange(m_warnedOfFormat, true)) {
        say("(blocked JSON-format meta reply)");
        sendBack(reply, "Answer the user's question directly in natural language inside final_answer.text.");
        co_return true;
    }
    // What only looks like a leak has had its warning; an honest answer about formats must get through.
    if (isLeak && holdsFormatRepairPhrase(answer)) {
        co_await record(call, Outcome::failed, "blocked repeated format leak");
        end(AgentEvent::Failed{"Could not produce a valid answer. Please try asking again."});
        co_return true;
    }
    if (Identity::claimsBaseVendorIdentity(answer, m_goal.personWords)) {
        if (!isLastStep() && !std::exchange(m_warnedOfIdentity, true)) {
            say("(corrected base-model vendor boilerplate to Orvane OS identity)");
            sendBack(reply, Identity::correction(m_goal.personWords, m_services.creators));
        } else {
            co_await record(call, Outcome::succeeded, "answered (canonical identity)");
            end(AgentEvent::Answer{Identity::canonicalAnswer(
                m_goal.personWords, m_goal.language.value_or(AppLanguage::en), m_services.creators)});
        }
        co_return true;
    }
    co_return false;
}

// A model that answers before the e-mail is written or proposed is spared the detour: the loop makes the missing call
// itself, once each, and the model answers again.
Task<bool> AgentLoop::finishedLetterInstead(Reply reply) {
    auto* letters = m_services.letters;
    if (!letters) co_return false;
    if (!m_wroteLetterItself) {
        if (auto about = letters->letterStillToWrite(m_scope, hasSent())) {
            m_wroteLetterItself = true;
            ToolCall call{"write_email", {}};
            call.arguments.set("about", *about);
            co_await callOwnTool(reply, call);
            co_return true;
        }
    }
    if (!m_sendConcluded && letters->readyToShow(m_scope, false, hasSent())) {
        auto button = co_await letters->openEmailSendButton(m_scope);
        OrvaneLog::kernel.info("[Send] The email is ready and not shown; its Send button: "
                               + (button ? QString::number(*button) : "not found") + ".");
        if (button) {
            ToolCall call{"propose_send", {}};
            call.arguments.set("element", *button);
            auto result = co_await callOwnTool(reply, call);
            m_honesty.note(call, result);
            m_sendDeclined |= declined(result.output);
            m_sendConcluded = true;
            co_return true;
        }
    }
    co_return false;
}

Task<ToolResult> AgentLoop::callOwnTool(Reply reply, ToolCall call) {
    ToolResult result;
    try {
        auto tool = m_services.tools.validate(call);
        auto acted = co_await act(call, tool);
        if (!acted.result) {
            m_history.push_back(Message::assistant(reply));
            co_return ToolResult::failed("Cancelled.");
        }
        m_events.send(AgentEvent::ToolFinished{acted.call, *acted.result});
        result = *acted.result;
    } catch (const ToolError& error) {
        result = ToolResult::failed(error.description);
    }
    addExchange(reply, call, result.output);
    co_return result;
}

bool AgentLoop::giveNudge(const std::optional<QString>& nudge) {
    return nudge && m_nudges.insert(*nudge).second;
}

// The e-mail and the plan, each thing that is missing told once.
std::optional<QString> AgentLoop::whatIsStillToDo(const QString& answer) {
    if (m_services.letters && !isLastStep()) {
        auto nudge = m_services.letters->unfinished(m_scope, m_sendConcluded, hasSent());
        if (giveNudge(nudge)) {
            say("(the email asked for is not finished)");
            return nudge;
        }
    }
    auto& plan = m_scope->part<TaskPlan>();
    plan.completeSingleRemainingIfActed();
    plan.completeReadOnlyIfAnswered(m_readAnything, Text::length(answer));
    if (isLastStep() || m_nudges.size() > 5) return {};
    auto nudge = plan.unfinishedNudge();
    if (!giveNudge(nudge)) return {};
    say("(steps of the plan are not done)");
    return nudge;
}

// Claims that no tool of this request backs, each kind told once.
std::optional<QString> AgentLoop::whatIsNotTrue(const QString& answer) {
    if (isLastStep()) return {};
    if (!m_warnedOfSendClaim && !m_honesty.verified && !m_honesty.unconfirmed
        && HonestyFilter::claimsOutbound(answer)) {
        m_warnedOfSendClaim = true;
        say("(an answer claimed a send that did not happen in this request)");
        return "Nothing has been sent in this request — what earlier turns did does not count. Do what was "
               "asked now, "
               "with the tools, or answer that it was not sent.";
    }
    if (m_warnedOfUnproven) return {};
    if (auto claims = HonestyFilter::unconfirmedActions(answer, m_honesty); !claims.empty()) {
        m_warnedOfUnproven = true;
        say("(an answer claimed what no tool of this request showed)");
        std::vector<QString> names;
        for (const auto& claim : claims) names.push_back(claim.en);
        return "Nothing in this request shows that this happened: " + Text::joined(names, ", ")
               + ". Do it now with the tools and look at the screen to check, or answer that it could not be "
                 "done.";
    }
    auto warning = WorkflowCompletionValidator::unverifiedSideEffectWarning(answer, m_toolRuns);
    if (warning) {
        m_warnedOfUnproven = true;
        say("(blocked unverified side-effect claim)");
    }
    return warning;
}

// ---- The ledger

// A ledger that fails never breaks a request: whether one may act without it was decided by the approval queue.
Task<> AgentLoop::record(ToolCall call, Outcome outcome, QString note) {
    if (!m_services.ledger) co_return;
    auto detail = call.auditDetail();
    detail.set("result", Text::first(note, 500));
    try {
        co_await m_services.ledger->record("kernel", call.name, std::move(detail), outcome);
    } catch (const AuditLedger::KeyAwaitingPermission&) {
        // Held, and signed later.
    } catch (const Error& error) {
        OrvaneLog::kernel.fault("[Security] AuditLedger write failed for " + call.name + ": "
                                + error.description);
    }
}

} // namespace orvane
