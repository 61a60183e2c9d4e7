// The object that every request enters, and that owns all long-lived services. Main thread.
//
//     OrvaneKernel kernel(services);
//     auto watching = kernel.events.connect([](const AgentEvent::Event& event, const TaskOrigin&) { … });
//     if (!kernel.ask("what is on my calendar?", RequestChannel::typed)) keepInField();
#pragma once

#include "foundation/LanguageMode.h"
#include "kernel/Conversations.h"
#include "kernel/JobQueue.h"
#include "kernel/ModelResidency.h"
#include "kernel/RequestRoad.h"
#include "kernel/Toolbox.h"
#include "request/TaskOrigin.h"
#include "safety/ApprovalRouter.h"
#include "safety/PathPolicy.h"

namespace orvane {

class OrvaneKernel {
public:
    enum class State { idle, working, stopping };

    struct Options {
        // These replace tools of the same name.
        std::vector<Tool> toolOverrides;
        // How long the person must be able to read a dangerous call before an approval counts.
        Duration approvalDeliberation = 1500ms;
        // Reads requests instead of the kernel's provider, which steps in when this one fails.
        InferenceProvider* understandingReader = nullptr;
        // Loads the model now, not with the first request.
        bool warmsUp = false;
        // How host names resolve. Tests have a small web of their own.
        Web::Peers peers = Web::Peers::system();
    };

    explicit OrvaneKernel(KernelServices services) : OrvaneKernel(std::move(services), Options()) {}
    OrvaneKernel(KernelServices services, Options options);
    // Call shutDown() first.
    ~OrvaneKernel();

    // Accepts the request, or refuses it while another one runs. `workingIn` is the app that the person means.
    bool ask(const QString& request, RequestChannel channel, std::optional<App> workingIn = {});
    // A question about a region of the screen that the person framed. Its events carry that origin.
    bool ask(const QString& question, const PhantomSelection& about);
    void cancel() { stop(AgentEvent::Failed::stopped()); }
    // Waits a few seconds for the model and the tools. True when nothing runs any more.
    Task<bool> shutDown();

    struct Reset {
        // Removes the downloaded models and returns those that could not be removed.
        std::function<std::vector<QString>()> removeModels;
        bool removeSettings = false;
    };
    // Erases everything stored about the person, and accepts no more requests: the program must then end or restart.
    // Returns the names of what is left.
    Task<std::vector<QString>> performFactoryReset(Reset reset);

    // Call this after loading the model outside a request, so that it is unloaded when idle.
    void scheduleUnload() { m_residency.scheduleUnload(); }

    const Observable<State>& state() const { return m_state; }
    bool isBusy() const { return m_state.get() != State::idle; }
    // The events of the running request, and where they belong. The last one is an Answer or a Failed.
    Signal<AgentEvent::Event, TaskOrigin> events;

    Conversations& conversations() { return m_conversations; }
    ApprovalQueue& approvals() { return m_approvals; }
    ApprovalRouter& approvalRouter() { return m_approvalRouter; }
    // Null when the ledger could not be opened. `ledgerError` then says why, and nothing that needs approval is done.
    AuditLedger* ledger() { return m_ledger.get(); }
    const QString& ledgerError() const { return m_ledgerError; }
    Documents& documents() { return m_toolbox.documents(); }
    LanguageMode& languageMode() { return m_languageMode; }
    AirGap& airGap() { return m_airGap; }
    MemoryStore& memory() { return m_memory; }
    RoutineBook& routines() { return m_routines; }
    TabDesk& tabs() { return m_toolbox.web().tabs(); }
    ToolRegistry& tools() { return m_tools; }
    // The kernel's creator must start these two.
    JobQueue& jobs() { return m_jobs; }
    AlarmClock& alarms() { return m_toolbox.alarms(); }
    PeopleBook& people() { return m_toolbox.people(); }
    // Asks which of several people is meant. The windows answer.
    PersonChoice& personChoice() { return m_toolbox.personChoice(); }
    SendBook& sendBook() { return m_toolbox.sendBook(); }
    // The files that the running request attached in other apps: paths by name.
    std::map<QString, QString> attachedFiles() const;

private:
    bool begin(RequestRoad::Asked asked, std::optional<App> workingIn);
    Task<> walk(RequestRoad::Asked asked, RequestScope scope);
    // Returns what the request did with apps and pages.
    Task<TabEnding::Done> finish(RequestScope scope, QString request, QString outcome);
    void stop(AgentEvent::Failed reason);
    void tell(AgentEvent::Event event);
    std::unique_ptr<AuditLedger> openLedger();

    const KernelServices m_services;
    InferenceProvider& m_reader;
    QString m_ledgerError;
    std::unique_ptr<AuditLedger> m_ledger;
    MemoryStore m_memory;
    ThreadStore m_threads;
    MemoryConsolidator m_consolidator;
    Conversations m_conversations;
    RoutineBook m_routines;
    JobQueue m_jobs;
    PathPolicy m_pathPolicy;
    AirGap m_airGap;
    LanguageMode m_languageMode;
    ApprovalQueue m_approvals;
    ApprovalRouter m_approvalRouter;
    Toolbox m_toolbox;
    ToolRegistry m_tools;
    Orchestrator m_orchestrator;
    ModelResidency m_residency;
    std::optional<TaskPlan::Plan> m_lastPlan;

    Observable<State> m_state{State::idle};
    bool m_isErased = false;
    std::stop_source m_stop;
    // Also stops finished requests that still wait to show something.
    std::stop_source m_showing;
    std::weak_ptr<Request> m_request;
    TaskOrigin m_origin;
    // The text for the person when the request is stopped.
    AgentEvent::Failed m_stopReason;
    // The reported end of a request that has no answer.
    std::optional<AgentEvent::Failed> m_failure;
    // The request's last event was sent.
    bool m_isTold = false;
    // Runs from a request's acceptance until everything that it opened is shown.
    Activity m_requests;
    Subscription m_settingsChanges;
    Subscription m_languageChanges;
};

} // namespace orvane
