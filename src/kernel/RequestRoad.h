// One request on its way from the person's words to the answer that they read. `walk` tells the story.
#pragma once

#include "agent/Deeds.h"
#include "agent/NamedMaterial.h"
#include "agent/Orchestrator.h"
#include "kernel/Conversations.h"
#include "kernel/KernelServices.h"
#include "memory/RoutineBook.h"
#include "people/PeopleBook.h"
#include "request/RequestChannel.h"
#include "request/TaskOrigin.h"
#include "request/Understanding.h"
#include "safety/AirGap.h"
#include "tools/Leaving.h"
#include "tools/StepTexts.h"
#include "tools/TaskPlan.h"
#include "web/TabDesk.h"

namespace orvane {

class RequestRoad {
public:
    struct Services {
        const KernelServices& kernel;
        // Reads requests; where it fails, the kernel's own provider does.
        InferenceProvider& reader;
        ToolRegistry& tools;
        Orchestrator& orchestrator;
        Conversations& conversations;
        RoutineBook& routines;
        const PeopleBook& people;
        // Outlives its request: the person can have it saved as a routine.
        std::optional<TaskPlan::Plan>& lastPlan;
        TabDesk& tabs;
        AirGap& airGap;
        Documents& documents;
        Web& web;
        AuditLedger* ledger = nullptr;
    };
    using Tell = std::function<void(AgentEvent::Event)>;

    // What the request is about and by what way it came.
    struct Asked {
        QString request;
        RequestChannel channel;
        // It is a question about this region of the screen, and belongs to no conversation.
        std::optional<PhantomSelection> region;
    };

    RequestRoad(Services services, Asked asked, AppLanguage language, RequestScope scope, Tell tell);

    Task<> walk();
    // Afterwards: "answered", "asked", "failed" or "stopped".
    const QString& outcome() const { return m_outcome; }
    // Where the person's words stand in their conversation.
    const std::optional<Conversations::Place>& place() const { return m_place; }

private:
    Task<> goTheWay();
    void recordRequest();
    // What the loop is to work on; nothing when the request was answered with a question.
    Task<std::optional<QString>> findGoal();
    Task<std::optional<QString>> readRegion();
    Task<std::optional<QString>> understand();
    std::optional<std::set<Need>> withEarlierNeeds(std::optional<std::set<Need>> needs) const;
    NamedMaterial::Services materialServices() const;
    Task<QString> whoIsMeant(std::vector<QString> names);
    Task<QString> ownDetails() const;
    void notePrivate(L10n::Key place, const QString& text,
                     Leaving::Source::Kind kind = Leaving::Source::Kind::known) const;
    void startPlan(const std::vector<QString>& steps, std::optional<QString> routine = {});
    Task<QString> background();
    Task<> work(QString goal);
    // The app in which the person is.
    QString appName() const;

    AgentEvent::Event checked(AgentEvent::Event event);
    bool mayShow(const AgentEvent::AnswerDraft& draft);
    AgentEvent::Answer checkedAnswer(const QString& answer) const;
    void traceFinished(const AgentEvent::ToolFinished& finished);
    Conversations::Turn turn(QString answer) const;
    Conversations::Turn turn(const AgentEvent::Answer& answer) const;
    Task<> keepWords(Conversations::Turn turn);

    const Services m_services;
    const QString m_request;
    const RequestChannel m_channel;
    const std::optional<PhantomSelection> m_region;
    const AppLanguage m_language;
    const RequestScope m_scope;
    const Tell m_tell;
    TaskPlan& m_plan;
    const Deeds& m_deeds;

    ToolFocus::Shown m_shownTools;
    QString m_outcome;
    std::optional<Conversations::Place> m_place;

    bool m_showsDrafts = true;
    std::optional<Duration> m_toolStarted;
};

} // namespace orvane
