// Takes one request from the person's words to the answer. `walk` has all its stages.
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
        // Reads requests. The kernel's own provider steps in when it fails.
        InferenceProvider& reader;
        ToolRegistry& tools;
        Orchestrator& orchestrator;
        Conversations& conversations;
        RoutineBook& routines;
        const PeopleBook& people;
        // Outlives its request, because the person can save it as a routine.
        std::optional<TaskPlan::Plan>& lastPlan;
        TabDesk& tabs;
        AirGap& airGap;
        Documents& documents;
        Web& web;
        AuditLedger* ledger = nullptr;
    };
    using Tell = std::function<void(AgentEvent::Event)>;

    struct Asked {
        QString request;
        RequestChannel channel;
        // Set for a question about a region of the screen. It belongs to no conversation.
        std::optional<PhantomSelection> region;
    };

    RequestRoad(Services services, Asked asked, AppLanguage language, RequestScope scope, Tell tell);

    Task<> walk();
    // How it ended: "answered", "asked", "failed" or "stopped".
    const QString& outcome() const { return m_outcome; }
    // Where the conversation keeps the person's words.
    const std::optional<Conversations::Place>& place() const { return m_place; }

private:
    Task<> goTheWay();
    void recordRequest();
    // The goal for the agent loop. Absent when the request was answered with a question.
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
