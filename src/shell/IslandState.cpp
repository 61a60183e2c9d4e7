/*
 * Reduces user inputs and agent events to what the island shows: one phase, the steps of the
 * request, notices and waiting news. Agent events arrive wrapped in an input and pass on to the
 * second `apply`, which opens a request if none is running and moves its steps along. When a
 * request ends, its steps are kept as the last ones. News waits in a queue and appears when the
 * phase is idle after an input.
 */
#include "shell/IslandState.h"

#include "foundation/L10n.h"

namespace orvane {

namespace {

using L10n::Key;
using Status = IslandState::Step::Status;

// Overloaded functions for std::visit.
template <class... Kinds>
struct Match : Kinds... {
    using Kinds::operator()...;
};
// Lets `Match{…}` deduce its base types from the lambdas given to it.
template <class... Kinds>
Match(Kinds...) -> Match<Kinds...>;

// An open step can still change. Finished and failed ones are left alone by later events.
bool isOpen(const IslandState::Step& step) {
    return step.status == Status::running || step.status == Status::waiting;
}

} // namespace

// Whether an approval is showing is noted before the input acts. Listening and dismissing leave
// such a question in place, since it still waits for a decision.
void IslandState::apply(const Input& input, QDateTime now) {
    bool approving = phaseAs<Approval>();
    std::visit(Match{
                   [&](const Event& event) { apply(event.event, now); },
                   [&](const Heard& heard) {
                       // Speech that arrives after listening has ended, for example after a stop,
                       // must not start a request.
                       if (!phaseAs<Listening>()) return;
                       if (heard.speech) {
                           startRequest();
                           phase = Working{L10n::text(Key::thinking, language)};
                       } else {
                           phase = Idle{};
                       }
                   },
                   [&](const Tell& tell) { news.push_back(tell.text); },
                   [&](const Raise& raise) {
                       if (std::find(notices.begin(), notices.end(), raise.notice) == notices.end())
                           notices.push_back(raise.notice);
                   },
                   [&](const Clear& clear) { std::erase(notices, clear.notice); },
                   [&](const Listen&) {
                       if (!approving) phase = Listening{};
                   },
                   [&](const Dismiss&) {
                       if (!approving) phase = Idle{};
                   },
                   [&](const Expire&) {
                       // An expiry meant for an old result may arrive when a new request is
                       // already running, so it has no effect while busy.
                       if (!isBusy()) phase = Idle{};
                   },
                   [&](const Start&) {
                       // A second start would otherwise clear the steps of the running request.
                       if (isBusy()) return;
                       startRequest();
                       phase = Working{L10n::text(Key::thinking, language)};
                   },
                   [&](const Stop&) {
                       // Steps that were still open are marked as failed before they are kept, so
                       // none appears to be running afterwards.
                       for (Step& step : steps) {
                           if (isOpen(step)) step.status = Status::failed;
                       }
                       // Without this check, a stop before the first step would replace the
                       // previous request's steps with an empty list.
                       if (!steps.empty()) lastSteps = std::move(steps);
                       startRequest();
                       phase = Idle{};
                   },
               },
               input);
    // At most one item is taken. With A and B waiting, A appears first, and B follows when A is
    // dismissed. A stop that arrives as a failed event runs this part in a nested call; the outer
    // call then finds a result instead of the idle phase and leaves the rest of the queue.
    if (phaseAs<Idle>() && !news.empty()) {
        phase = Result{.text = news.front(), .isNews = true};
        news.erase(news.begin());
    }
}

void IslandState::apply(const AgentEvent::Event& event, QDateTime now) {
    auto working = [&](Key key) { phase = Working{L10n::text(key, language)}; };
    // Any event but these may be the first of a request.
    bool ends = std::holds_alternative<AgentEvent::Answer>(event)
                || std::holds_alternative<AgentEvent::Failed>(event)
                || std::holds_alternative<AgentEvent::AnswerDraft>(event)
                || std::holds_alternative<AgentEvent::ToolFinished>(event);
    // A draft or tool result that arrives late, when nothing is running, must not clear the steps.
    // This is settled before the handlers below change the phase.
    bool begins = !ends && !isBusy();
    if (begins) startRequest();

    std::visit(Match{
                   [&](const AgentEvent::Thinking&) {
                       // Later remarks leave the phase as it is, so they don't replace the text of
                       // the current step.
                       if (begins) working(Key::thinking);
                   },
                   [&](const AgentEvent::AwaitingApproval& waiting) {
                       const ToolCall& call = waiting.call;
                       addStep(call, waiting.tool, Status::waiting,
                               L10n::text(Key::waitingApproval, language));
                       // For a tool that sends, the island points to the preview instead of asking
                       // itself. The waiting step is added before this return, so the tool's start
                       // can find it.
                       if (natureOf(waiting.tool).sends) {
                           working(Key::checkThePreview);
                           return;
                       }
                       phase = approvalOf(waiting, now);
                   },
                   [&](const AgentEvent::ToolStarted& started) {
                       // A step that waited for approval goes on as the same entry. Adding one
                       // without this lookup would list the call twice.
                       if (Step* step = findOpenStep(started.call.name)) {
                           step->status = Status::running;
                       } else {
                           addStep(started.call, started.tool, Status::running, {});
                       }
                       phase = Working{StepTexts::step(natureOf(started.tool), language)};
                   },
                   [&](const AgentEvent::ToolFinished& finished) {
                       const auto& [call, result, tool] = finished;
                       // A result without a recognizable title leaves the previous track in place.
                       if (result.succeeded() && finished.nature().playsTrack) {
                           if (auto title = StepTexts::trackTitle(result.output)) nowPlaying = title;
                       }
                       // Later sources replace earlier ones. They are held until the answer takes
                       // them over.
                       if (result.succeeded() && finished.nature().citesSources)
                           sources = StepTexts::sources(result.output);
                       if (Step* step = findOpenStep(call.name)) {
                           step->status = result.succeeded() ? Status::done : Status::failed;
                           step->detail = StepTexts::outcome(finished, language);
                       }
                       // Any result closes the approval question, even a failed one. While
                       // working, only a success moves on to the answer text, and in other phases,
                       // such as idle after a stop, the phase stays untouched.
                       if (phaseAs<Approval>()) {
                           working(Key::workingGeneric);
                       } else if (phaseAs<Working>() && result.succeeded()) {
                           working(Key::stepAnswer);
                       }
                   },
                   [&](const AgentEvent::AnswerDraft&) {
                       // A draft that comes after a stop must not bring the working phase back.
                       if (phaseAs<Working>()) working(Key::stepAnswer);
                   },
                   [&](const AgentEvent::Answer& answer) {
                       showsLastSteps = answer.showsSteps;
                       if (answer.asksBack) {
                           endRequest(Question{answer.text});
                       } else {
                           // The result gets its copy of the sources before `endRequest` clears
                           // them.
                           endRequest(Result{answer.text, sources});
                       }
                   },
                   [&](const AgentEvent::Failed& failed) {
                       // The person who stopped the request needs no message.
                       if (failed.kind == AgentEvent::Failed::Kind::stopped) return apply(Stop{}, now);
                       endRequest(Error{failed});
                   },
                   [&](const AgentEvent::Progress& progress) {
                       // Progress must not cover a question that still needs a decision.
                       if (!phaseAs<Approval>()) phase = Working{progress.text};
                   },
               },
               event);
}

IslandState::Approval IslandState::approvalOf(const AgentEvent::AwaitingApproval& waiting,
                                              QDateTime now) const {
    // Only a tool that runs a command gets the minimum pause for deliberation. The longer pause
    // wins: if deliberation took 2 s and `readyIn` were 3 s, the approval would be ready 3 s from
    // now.
    bool dangerous = natureOf(waiting.tool).runsCommand;
    auto pause = std::max(waiting.readyIn, dangerous ? deliberation : Duration(0));
    return {waiting.approval, waiting.call, waiting.tool, dangerous, now.addMSecs(pause / 1ms)};
}

// Leaves `lastSteps` alone, so the previous request's steps remain available while the new one
// runs.
void IslandState::startRequest() {
    steps.clear();
    showsLastSteps = false;
    sources.clear();
}

// The steps stay until the next request begins, because the chat still shows them.
void IslandState::endRequest(Phase outcome) {
    phase = std::move(outcome);
    lastSteps = steps;
    sources.clear();
}

// The latest one: a tool that is used twice in a request has two steps.
IslandState::Step* IslandState::findOpenStep(const QString& tool) {
    // Searches from the end and skips closed steps. The pointer is valid only until `steps`
    // changes, because adding a step can move the others.
    auto found = std::find_if(steps.rbegin(), steps.rend(),
                              [&](const Step& step) { return step.tool == tool && isOpen(step); });
    return found == steps.rend() ? nullptr : &*found;
}

void IslandState::addStep(const ToolCall& call, const ToolPointer& tool, Step::Status status,
                          std::optional<QString> detail) {
    // The number is the count before the insertion: 0 for the first step, 1 for the second. Steps
    // are only appended until the list is emptied, so it is unique within a request and equals the
    // index.
    steps.push_back(
        {int(steps.size()), call.name, StepTexts::title(call, natureOf(tool), language), detail, status});
}

namespace {

struct NoticeRow {
    IslandState::Notice notice;
    const char* rawValue;
    std::optional<SystemPermission> permission;
};

// `rawValue` and `permission` use the enum's value as the index here. The rows must therefore
// follow the order of `Notice` with no gaps, and a new notice needs its row at the matching place.
const NoticeRow noticeRows[] = {
    {IslandState::Notice::keychain, "keychain", {}},
    {IslandState::Notice::microphone, "microphone", SystemPermission::microphone},
    {IslandState::Notice::camera, "camera", SystemPermission::camera},
    {IslandState::Notice::screenRecording, "screenRecording", SystemPermission::screenRecording},
    {IslandState::Notice::accessibility, "accessibility", SystemPermission::accessibility},
    {IslandState::Notice::inputMonitoring, "inputMonitoring", SystemPermission::inputMonitoring},
    {IslandState::Notice::languageModel, "languageModel", {}},
    {IslandState::Notice::browserTabs, "browserTabs", {}},
    {IslandState::Notice::pictureModel, "pictureModel", {}},
    {IslandState::Notice::newVersion, "newVersion", {}},
};

} // namespace

QString rawValue(IslandState::Notice notice) { return noticeRows[int(notice)].rawValue; }

// The reverse of `rawValue`. Unknown text gives nothing.
std::optional<IslandState::Notice> islandNotice(const QString& rawValue) {
    for (const NoticeRow& row : noticeRows) {
        if (rawValue == row.rawValue) return row.notice;
    }
    return std::nullopt;
}

std::optional<IslandState::Notice> notice(SystemPermission permission) {
    for (const NoticeRow& row : noticeRows) {
        // A row without a permission never equals a given one, so notices such as the keychain's
        // are not found this way.
        if (row.permission == permission) return row.notice;
    }
    return std::nullopt;
}

std::optional<SystemPermission> permission(IslandState::Notice notice) {
    return noticeRows[int(notice)].permission;
}

} // namespace orvane
