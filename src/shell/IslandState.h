// The state of the island: the request's phase and steps, notices, and the track. A plain value, changed only by inputs.
//
//     state.apply(IslandState::Event{event}, clock.now());
//     state.apply(IslandState::Raise{IslandState::Notice::microphone}, clock.now());
#pragma once

#include "agent/AgentEvent.h"
#include "base/Clock.h"
#include "platform/Permissions.h"
#include "tools/StepTexts.h"

namespace orvane {

struct IslandState {
    struct Step {
        enum class Status { running, done, failed, waiting };

        int id = 0;
        QString tool;
        QString title;
        std::optional<QString> detail;
        Status status = Status::running;
        bool operator==(const Step&) const = default;
    };
    using Source = StepTexts::Source;

    // A missing permission or model, or an update, for which the person is asked to do something.
    enum class Notice {
        keychain,
        microphone,
        camera,
        screenRecording,
        accessibility,
        inputMonitoring,
        languageModel,
        browserTabs,
        pictureModel,
        newVersion
    };

    struct Idle {
        bool operator==(const Idle&) const = default;
    };
    struct Listening {
        bool operator==(const Listening&) const = default;
    };
    struct Working {
        QString step;
        bool operator==(const Working&) const = default;
    };
    struct Result {
        QString text;
        std::vector<Source> sources;
        // News belongs to no request, so the steps are not its own.
        bool isNews = false;
        bool operator==(const Result&) const = default;
    };
    struct Question {
        QString text;
        bool operator==(const Question&) const = default;
    };
    struct Approval {
        QUuid id;
        ToolCall call;
        ToolPointer tool;
        bool dangerous = false;
        // An earlier approval does not count.
        QDateTime readyAt;
        bool operator==(const Approval&) const = default;
    };
    struct Error {
        AgentEvent::Failed failure;
        bool operator==(const Error&) const = default;
    };
    using Phase = std::variant<Idle, Listening, Working, Result, Question, Approval, Error>;

    // Inputs. An event of the agent loop:
    struct Event {
        AgentEvent::Event event;
    };
    // The microphone has closed; `speech` says whether a request follows.
    struct Heard {
        bool speech = false;
    };
    // News that belongs to no request, such as a missed job. It waits for a free moment.
    struct Tell {
        QString text;
    };
    struct Raise {
        Notice notice;
    };
    struct Clear {
        Notice notice;
    };
    struct Listen {};
    // The person closed the card.
    struct Dismiss {};
    // The card was shown long enough.
    struct Expire {};
    // The person sent a request.
    struct Start {};
    struct Stop {};
    using Input = std::variant<Event, Heard, Tell, Raise, Clear, Listen, Dismiss, Expire, Start, Stop>;

    explicit IslandState(AppLanguage language = AppLanguage::en) : language(language) {}

    void apply(const Input& input, QDateTime now);

    template <class Kind>
    const Kind* phaseAs() const {
        return std::get_if<Kind>(&phase);
    }
    std::optional<Notice> notice() const {
        return notices.empty() ? std::nullopt : std::optional(notices.front());
    }
    // The call that waits, and when it can be approved.
    Approval approvalOf(const AgentEvent::AwaitingApproval& waiting, QDateTime now) const;
    // A request runs, or waits for the person's approval.
    bool isBusy() const { return phaseAs<Working>() || phaseAs<Approval>(); }

    bool operator==(const IslandState&) const = default;

    Phase phase;
    std::optional<QString> nowPlaying;
    // In the order in which they were raised, each once. The first is shown.
    std::vector<Notice> notices;
    // The steps of the current request, and of the last one that ended.
    std::vector<Step> steps;
    std::vector<Step> lastSteps;
    // The steps are unfolded beside the answer.
    bool showsLastSteps = false;
    // News that waits to be shown.
    std::vector<QString> news;
    // Web sources found so far; the answer takes them along.
    std::vector<Source> sources;
    AppLanguage language;
    // How long the person must have seen a dangerous call before an approval counts.
    Duration deliberation = 1500ms;

private:
    void apply(const AgentEvent::Event& event, QDateTime now);
    void startRequest();
    void endRequest(Phase outcome);
    Step* findOpenStep(const QString& tool);
    void addStep(const ToolCall& call, const ToolPointer& tool, Step::Status status,
                 std::optional<QString> detail);
};

// "screenRecording", as notifications carry it.
QString rawValue(IslandState::Notice notice);
std::optional<IslandState::Notice> islandNotice(const QString& rawValue);
// The notice that stands for a missing permission, and back.
std::optional<IslandState::Notice> notice(SystemPermission permission);
std::optional<SystemPermission> permission(IslandState::Notice notice);

} // namespace orvane
