/*
 * Carries one request at a time from ask to its last event. begin clears what the request before
 * left, builds a scope and spawns walk, which runs a RequestRoad and turns exceptions into failure
 * events. finish then waits for the tools, settles tabs and screen, and sets the state back to
 * idle. Events go through tell, which sends nothing after the final one of a request. stop ends a
 * request early, also when memory is critical, and performFactoryReset shuts down before it erases
 * the stores.
 */
#include "kernel/OrvaneKernel.h"

#include "base/Files.h"
#include "base/Text.h"
#include "foundation/L10n.h"
#include "foundation/OrvaneLog.h"
#include "foundation/PathCanonicalizer.h"
#include "inference/NativeProvider.h"
#include "kernel/UsualRequests.h"
#include "platform/BrowserTabs.h"
#include "platform/Power.h"
#include "screen/WorkingApp.h"
#include "system/ShellPolicy.h"

namespace orvane {

// "answered in 9.2 s — understand 1.2 s, work 8.0 s — 3 model calls, 2 tools"
static QString inShort(const RequestTrace::Record& record) {
    auto time = [](double seconds) { return QString::number(seconds, 'f', 1) + " s"; };
    std::vector<QString> phases;
    for (const auto& [name, seconds] : record.phases) phases.push_back(name + " " + time(seconds));
    return record.outcome + " in " + time(record.seconds) + " — " + Text::joined(phases, ", ") + " — "
           + QString::number(record.models.size()) + " model calls, " + QString::number(record.tools.size())
           + " tools";
}

// Swallows an Error from one step of the factory reset, so that the steps after it still run.
static Task<> attempt(Task<> work) {
    try {
        co_await work;
    } catch (const Error&) {
    }
}

// Later members use earlier ones: the orchestrator takes pointers from m_ledger and m_toolbox, and
// the conversations refer to both stores and the consolidator. The order of declaration in the
// class must therefore keep each one after what it uses. Without a ledger the kernel still starts:
// the approvals are told through ledgerFailed, and the others get a null pointer.
OrvaneKernel::OrvaneKernel(KernelServices services, Options options)
    : m_services(std::move(services)),
      m_reader(options.understandingReader ? *options.understandingReader : m_services.provider),
      m_ledger(openLedger()),
      m_memory(m_services.paths.dataRoot, m_services.clock),
      m_threads(m_services.paths.dataRoot, m_services.clock),
      m_consolidator(m_memory, m_threads, m_services.provider, m_services.clock,
                     [this] { return !isBusy(); }),
      m_conversations(m_threads, m_memory, m_consolidator, m_services.settings, m_services.clock),
      m_routines(m_services.paths.dataRoot + "/routines.json", m_services.clock),
      m_jobs(m_services.paths.dataRoot + "/jobs.json", m_services.clock),
      m_pathPolicy(PathPolicy::standard(m_services.folders, m_services.paths)),
      m_airGap(m_services.settings, m_services.computer.networkRoute, m_ledger.get()),
      m_languageMode(m_services.settings, m_services.notifications),
      m_approvals(m_services.clock, m_ledger.get(),
                  {.deliberation = options.approvalDeliberation, .ledgerFailed = !m_ledger}),
      m_approvalRouter(m_approvals),
      m_toolbox({.kernel = m_services,
                 .paths = m_pathPolicy,
                 .airGap = m_airGap,
                 .language = m_languageMode,
                 .memory = m_memory,
                 .routines = m_routines,
                 .jobs = m_jobs,
                 .peers = options.peers,
                 .lastPlan = [this] { return m_lastPlan ? m_lastPlan->steps : std::vector<QString>(); }}),
      m_tools(m_services.clock, m_airGap.gate()),
      m_orchestrator({.clock = m_services.clock,
                      .provider = m_services.provider,
                      .tools = m_tools,
                      .approvals = m_approvals,
                      .ledger = m_ledger.get(),
                      .letters = &m_toolbox.letters(),
                      .contextTokens = NativeProvider::maxKVTokens(m_services.catalogue.hardwareTier())}),
      m_residency(
          m_services,
          {.isBusy = [this] { return isBusy(); },
           .onWarning =
               [this] {
                   // A warning leaves the request running and only tells the person. Critical
                   // pressure stops it, with its own text as the reason.
                   tell(AgentEvent::Progress{
                       L10n::text(L10n::Key::progressMemoryLow, m_languageMode.language())});
               },
           .onCritical =
               [this] { stop({L10n::text(L10n::Key::memoryCriticalStopped, m_languageMode.language())}); },
           .onIdle =
               [this] {
                   spawn(m_memory.checkpointWAL(), "Memory");
                   spawn(m_threads.checkpointWAL(), "Conversations");
               }}) {
    // The overrides come first, because registerMissing leaves a tool that is already there: an
    // override wins over the toolbox's tool of the same name.
    m_tools.registerMissing(std::move(options.toolOverrides));
    m_tools.registerMissing(m_toolbox.tools());

    // These settings change what the model reads about its tools.
    m_settingsChanges = m_services.settings.observe([this](const QString& key) {
        if (key == ShellPolicy::developerSetting || key == ScreenAgentTools::typesWithoutAskingSetting)
            m_services.provider.forgetPrefix();
    });
    m_languageChanges = m_languageMode.observe([this](AppLanguage language) {
        if (!m_ledger) return;
        JsonObject detail{{"language", rawValue(language)}};
        m_ledger->note("settings", "language", std::move(detail), AuditLedger::Outcome::succeeded);
    });
    // The provider keeps this callback and outlives the kernel, so shutDown and the destructor
    // both replace it with an empty one.
    m_services.provider.expect(
        [this] { return usualRequests(m_tools, m_languageMode.language(), m_services.clock); });
    if (options.warmsUp) {
        // Starts the timer here too, so that a model which was warmed up but never asked anything
        // is unloaded as well.
        m_residency.scheduleUnload();
        spawn(m_services.provider.warmUp(), "Warm-up");
    }
}

OrvaneKernel::~OrvaneKernel() {
    m_stop.request_stop();
    m_showing.request_stop();
    m_services.provider.expect({});
}

// Runs while the constructor initialises its members, so m_services and m_ledgerError must be
// declared before m_ledger. A failure is logged and its text kept, and the null result means that
// the kernel works without a ledger.
std::unique_ptr<AuditLedger> OrvaneKernel::openLedger() {
    try {
        return std::make_unique<AuditLedger>(m_services.clock, m_services.vault,
                                             m_services.paths.dataRoot + "/audit");
    } catch (const Error& error) {
        m_ledgerError = error.description;
        OrvaneLog::kernel.fault("[Security] AuditLedger initialization failed: " + error.description);
        return nullptr;
    }
}

bool OrvaneKernel::ask(const QString& request, RequestChannel channel, std::optional<App> workingIn) {
    return begin({.request = request, .channel = channel}, std::move(workingIn));
}

bool OrvaneKernel::ask(const QString& question, const PhantomSelection& about) {
    return begin({.request = question, .channel = RequestChannel::selection, .region = about}, {});
}

bool OrvaneKernel::begin(RequestRoad::Asked asked, std::optional<App> workingIn) {
    // A request is refused, not queued, while another one runs. After a factory reset every
    // request is refused.
    if (isBusy() || m_isErased) return false;
    // Goes out with each event of this request, so that a receiver can tell a question about a
    // selected region from one in the chat.
    m_origin = FromChat();
    if (asked.region) m_origin = *asked.region;
    m_conversations.requestBegins();
    m_isTold = false;
    m_failure.reset();
    m_stopReason = AgentEvent::Failed::stopped();
    // A stop source that was used stays stopped, so each request needs a fresh one.
    m_stop = std::stop_source();
    auto traceId = m_services.trace.begin(rawValue(asked.channel), m_services.clock.now());
    RequestScope scope{
        std::make_shared<Request>(m_services.clock, m_services.trace, traceId, m_services.folders),
        m_stop.get_token()};
    // Held weakly: the scope keeps the request alive, and attachedFiles gives an empty map once it
    // is gone.
    m_request = scope.request;
    scope->context.begin(asked.request, m_conversations.earlierRequests());
    // The new request gets copies of what the conversation has gathered so far: earlier tool runs,
    // what was left open and the chips of its letter.
    scope->part<EarlierRuns>() = m_conversations.earlierRuns();
    scope->part<LeftOpen>() = m_conversations.leftOpen();
    scope->part<ScreenTask>().letter.chips = m_conversations.leftOpen().chips;
    if (m_conversations.holdsOutsideText()) scope->context.noteEarlierOutsideText();
    // The person may move to another app while Orvane works in this one.
    m_services.screen.beginTask(workingIn ? workingIn : m_services.focus.target(), scope);
    // Set before walk is spawned, so the state already says working when ask returns.
    m_state.set(State::working);
    spawn(walk(std::move(asked), std::move(scope)), "Request");
    return true;
}

std::map<QString, QString> OrvaneKernel::attachedFiles() const {
    auto request = m_request.lock();
    return request ? request->part<ScreenTask>().letter.attached : std::map<QString, QString>();
}

Task<> OrvaneKernel::walk(RequestRoad::Asked asked, RequestScope scope) {
    // Counts this coroutine as running until it returns, including the work on tabs after finish.
    // shutDown waits for it through m_requests.
    auto running = m_requests.begin();
    // Taken before the first co_await, because stop replaces m_showing with a fresh source. A
    // token taken later would miss a stop that came in between.
    auto showing = m_showing.get_token();
    // Callers get no event before `ask` has returned.
    co_await nextTurn();
    auto awake = m_services.computer.power.keepAwake("Orvane is working on a request");
    // Copied, because `asked` is moved into the road and the request is still needed for the tabs.
    auto request = asked.request;
    RequestRoad road({.kernel = m_services,
                      .reader = m_reader,
                      .tools = m_tools,
                      .orchestrator = m_orchestrator,
                      .conversations = m_conversations,
                      .routines = m_routines,
                      .people = m_toolbox.people(),
                      .lastPlan = m_lastPlan,
                      .tabs = m_toolbox.web().tabs(),
                      .airGap = m_airGap,
                      .documents = m_toolbox.documents(),
                      .web = m_toolbox.web().pages(),
                      .ledger = m_ledger.get()},
                     std::move(asked), m_languageMode.language(), scope,
                     [this](AgentEvent::Event event) { tell(std::move(event)); });
    QString outcome;
    try {
        co_await road.walk();
        outcome = road.outcome();
    } catch (const Cancelled&) {
        outcome = "stopped";
        // tell replaces this with the reason that was given to stop, such as the text about
        // critical memory.
        tell(AgentEvent::Failed::stopped());
    } catch (const std::exception& error) {
        outcome = "failed";
        tell(AgentEvent::Failed{"The request broke off: " + describe(error),
                                AgentEvent::Failed::Kind::broken});
    }
    // tell has filled m_failure, whether the road or one of the handlers above reported the end.
    // Storing it has to wait until here, since C++ allows no co_await inside a catch block.
    // Without a place the request was never stored, so there is nothing to add an end to.
    if (m_failure && road.place()) {
        co_await m_conversations.keepEnd(*road.place(), chatLine(*m_failure, m_languageMode.language()));
    }
    // Sets the state to idle, so a new request may begin while the lines below still run for this
    // one.
    auto done = co_await finish(scope, request, outcome);
    // After a failure, the opened app was not all that the person wanted.
    if (outcome == "failed") scope->part<WorkingApp>().wasOnlyOpened = false;
    try {
        // Uses the `showing` token instead of the request's own, which is already stopped if the
        // person stopped the request. A later stop still ends this work, even when no request is
        // running.
        co_await m_toolbox.web().tabs().showWhatWasAskedFor(request, done, scope.with(showing));
    } catch (const Cancelled&) {
        // The person no longer needs it.
    }
}

// The facts that decide what happens to the tabs of a request.
static TabEnding::Done doneFor(const Deeds& deeds) {
    // An unconfirmed send counts as sent, because it may have gone out. With 0 verified and 1
    // unconfirmed, `sent` is true, and sendNotMade stays false even though a sending tool ran.
    TabEnding::Done done{.sent = deeds.ledger.verified + deeds.ledger.unconfirmed > 0};
    for (const auto& run : deeds.runs) {
        const auto& nature = run.nature();
        done.sendNotMade |= nature.sends && !done.sent;
        done.playsMusic |= nature.playsTrack;
        // Only a successful action counts here. For playsMusic it is enough that such a tool ran.
        done.acted |= run.result.succeeded() && nature.changesSomething && nature.isAction;
    }
    return done;
}

// Ends the work of a request in a fixed order. The tools come to rest first, because the deeds
// they record decide what happens to the tabs. The tabs are settled before the screen task ends,
// and the state turns idle last, so that no new request meets the remains of this one. Each of the
// two waits gives up after 15 seconds.
Task<TabEnding::Done> OrvaneKernel::finish(RequestScope scope, QString request, QString outcome) {
    // A tool that still runs after this may finish on its own. It belongs to this request and affects no other.
    co_await m_orchestrator.waitUntilStopped(15s);
    co_await m_tools.waitUntilIdle(scope, 15s);
    auto done = doneFor(scope->part<Deeds>());
    co_await m_toolbox.web().tabs().finish(request, done, scope);
    m_services.screen.endTask(scope);

    const auto& plan = scope->part<TaskPlan>().plan();
    // The last plan is kept whether it was finished or not. interruptedPlan changes only for an
    // unfinished one, so a plan that ran to its end leaves an older interrupted plan in place.
    if (plan) m_lastPlan = *plan;
    if (plan && !plan->isFinished()) m_conversations.interruptedPlan = *plan;
    // performFactoryReset sets m_isErased before it stops the request, so a request that ends
    // during the reset starts no timer and writes no settings.
    if (!m_isErased) {
        m_residency.scheduleUnload();
        // Saves settings that did not fit on a full disk earlier.
        m_services.settings.flush();
    }
    auto record = m_services.trace.finish(scope->traceId, outcome, m_services.clock.now(),
                                          RequestTrace::Memory::now(m_services.computer.memory));
    if (record) OrvaneLog::kernel.info("[Trace] " + inShort(*record));
    m_state.set(State::idle);
    co_return done;
}

// While a request is being stopped, only its last effects and its end are reported.
void OrvaneKernel::tell(AgentEvent::Event event) {
    using namespace AgentEvent;
    auto* failed = std::get_if<Failed>(&event);
    if (failed && failed->kind == Failed::Kind::stopped) {
        // The reason given to stop cannot know whether the send button was pressed. Only the event
        // does, so its flag is carried over.
        bool pressedSend = failed->pressedSend;
        *failed = m_stopReason;
        failed->pressedSend = pressedSend;
    }
    bool isLast = failed || std::holds_alternative<Answer>(event);
    bool always =
        isLast || std::holds_alternative<ToolStarted>(event) || std::holds_alternative<ToolFinished>(event);
    // After an answer or a failure nothing more is sent, so a request that fails while it is being
    // stopped ends only once. During the stop, progress is dropped, but a tool that finishes is
    // still reported.
    if (m_isTold || (!always && m_state.get() == State::stopping)) return;
    m_isTold = isLast;
    if (failed) m_failure = *failed;
    events.send(event, m_origin);
}

void OrvaneKernel::stop(AgentEvent::Failed reason) {
    m_conversations.pendingRequest.reset();
    // Also works when no request is running, to end the showing of tabs. The exchange leaves a
    // fresh source, so the next request does not begin with a stopped token.
    std::exchange(m_showing, {}).request_stop();
    // A second stop returns here and does not replace the first reason.
    if (m_state.get() != State::working) return;
    // Must come before the state changes, because tell drops progress once the state is stopping.
    tell(AgentEvent::Progress{L10n::text(L10n::Key::progressStopping, m_languageMode.language())});
    m_stopReason = std::move(reason);
    m_state.set(State::stopping);
    m_stop.request_stop();
    // Ends approvals that still wait for the person. The stop was requested before, so the request
    // finds itself stopped when it goes on.
    m_approvals.denyAll("stopped");
}

// First ends what could start new work, then cancels the request and waits. The limits are 4, 4
// and 2 seconds, ten in all. finish may wait longer than that for its tools, so the result can be
// false: a request is then still busy.
Task<bool> OrvaneKernel::shutDown() {
    m_jobs.end();
    alarms().end();
    m_residency.stop();
    m_services.provider.expect({});
    m_conversations.cancelLearning();
    cancel();
    co_await m_requests.waitUntilIdle(m_services.clock, 4s);
    co_await m_conversations.waitUntilIdle(4s);
    // Removes text that was typed but not sent, and brings the person's own app back to the front.
    co_await m_services.screen.arbitrator.waitUntilPutBack(2s);
    co_return !isBusy();
}

// Returns the names of the parts that reported a failure, for the person to read. m_isErased is
// set before the first wait, so no new request can begin while the stores are being erased.
Task<std::vector<QString>> OrvaneKernel::performFactoryReset(Reset reset) {
    m_isErased = true;
    std::vector<QString> left;
    auto erased = [&left](const QString& name, bool done) {
        if (!done) left.push_back(name);
    };
    // Read the language now, because the reset erases the setting.
    auto named = [language = m_languageMode.language()](L10n::Key key) { return L10n::text(key, language); };
    co_await shutDown();

    // Empty the stores while they are open, so that nothing in memory is written again later. If one fails, its file still
    // goes with the folder.
    co_await attempt(m_memory.forgetEverything());
    co_await attempt(m_threads.deleteAll());
    co_await attempt(m_memory.close());
    co_await attempt(m_threads.close());
    m_conversations.forgetAll();
    m_jobs.forgetAll();
    alarms().forgetAll();
    m_lastPlan.reset();
    // Without a ledger there is nothing to reset, and the log is not reported as left behind.
    if (m_ledger) erased(named(L10n::Key::stActivityLog), co_await m_ledger->resetForFactoryReset());
    erased(named(L10n::Key::stSecrets), co_await m_services.vault.resetForFactoryReset());
    erased(named(L10n::Key::stBrowserTabs), m_services.computer.browserTabs.forget());
    // Models and settings go only if the caller asks for it. Models that could not be removed are
    // added to the same list.
    if (reset.removeModels) {
        auto models = reset.removeModels();
        left.insert(left.end(), models.begin(), models.end());
    }
    if (reset.removeSettings) {
        m_services.settings.removeAll({});
        // Writes the removal to the disk now, not at some later save.
        m_services.settings.flush();
    }

    m_services.trace.close();
    // A folder may be a link, if the person moved it to another disk.
    auto data = PathCanonicalizer::canonical(m_services.paths.dataRoot);
    auto logs = PathCanonicalizer::canonical(m_services.paths.logsRoot);
    erased(data, Files::remove(data));
    erased(logs, Files::remove(logs));
    // Makes the data folder again, empty, at its real place, so a link to another disk still leads
    // to a folder. The logs folder is not made here.
    Files::makeFolder(data);
    co_return left;
}

} // namespace orvane
