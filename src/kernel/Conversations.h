// The conversation that is going on: its thread on the disk, what the model is given of it, and what is learnt from it.
// One at a time is active; after three quarters of an hour of silence the next request begins a new one. Main thread.
#pragma once

#include "base/Activity.h"
#include "base/Observable.h"
#include "base/Settings.h"
#include "base/Signal.h"
#include "inference/InferenceProvider.h"
#include "letters/LeftOpen.h"
#include "memory/MemoryConsolidator.h"
#include "tools/EarlierRuns.h"
#include "tools/TaskPlan.h"

namespace orvane {

class Conversations {
public:
    using StoredMessages = std::vector<ThreadStore::StoredMessage>;

    // Whether Orvane learns from them.
    static constexpr auto learnsSetting = "orvane.memory.autoLearn";

    Conversations(ThreadStore& threads, MemoryStore& memory, MemoryConsolidator& consolidator,
                  Settings& settings, Clock& clock);

    // Empty while none is active: the next request creates one.
    const Observable<QString>& activeThread() const { return m_active; }
    // The 25 latest, for the chat's drawer.
    const Observable<std::vector<ThreadStore::Thread>>& recent() const { return m_recent; }

    // All of these give the messages to show, oldest first.
    // At the start: the last conversation, unless it went silent.
    Task<StoredMessages> loadInitial();
    // Nothing changes when there is no such thread, or when the person went on elsewhere meanwhile.
    Task<StoredMessages> switchTo(QString thread);
    Task<> startNew();

    // What was learnt from a conversation goes with it, but for what the person pinned.
    Task<> remove(QString thread);
    Task<> removeAll();
    Task<std::optional<MemoryConsolidator::ConsolidationReport>> consolidateNow();

    // Where a request from the chat is kept.
    struct Place {
        QString thread;
        qint64 message = 0;
    };
    // Keeps the person's words before the work begins, so that they outlive whatever ends it. Nothing when the store
    // fails.
    Task<std::optional<Place>> forRequest(QString request, QString appName);
    // Conversations can be neither read nor kept. Told once, until they can again.
    Signal<> storeFails;

    // What the model is given: the last turns, and a summary of those before them.
    const std::vector<Message>& history() const { return m_history; }
    const QString& summary() const { return m_summary; }
    std::vector<QString> earlierRequests() const;
    // Since Orvane started, or the person opened this conversation.
    // The last request, where its answer only asked the person something: "What should I tell Joe?"
    QString requestAskedAbout() const;
    const EarlierRuns& earlierRuns() const { return m_earlierRuns; }
    const LeftOpen& leftOpen() const { return m_leftOpen; }
    bool holdsOutsideText() const { return m_holdsOutsideText; }
    // Those of the present conversation that rest on something private, with their requests.
    struct PrivateAnswer {
        QString request, answer;
        bool operator==(const PrivateAnswer&) const = default;
    };
    const std::vector<PrivateAnswer>& privateAnswers() const { return m_privateAnswers; }
    // The end of the conversation in a few lines, for the model that reads a request.
    QString recentWords() const;
    // What is known that may matter to a request, for the model: the person's profile, earlier turns, past sessions.
    Task<QString> recollection(QString request);

    // Nothing is learnt while a request runs, and a thread that still loads comes too late to replace this one. After a
    // long silence the request answers no question.
    void requestBegins();

    // A request held back while the person answers a question about it.
    std::optional<QString> pendingRequest;
    // The last plan that stopped part way. It stays until the person continues it, another one stops, or they delete a
    // conversation.
    std::optional<TaskPlan::Plan> interruptedPlan;

    struct Turn {
        QString request;
        QString answer;
        // One entry for each tool that did something.
        std::vector<QString> actions;
        std::vector<ToolRun> runs;
        LeftOpen leftOpen;
        // The answer asks the person something before anything was done.
        bool asksBack = false;
        // Outside content was read: the turn is kept, but nothing is learnt from it.
        bool tainted = false;
        // Files, the clipboard or a window of the person's were read.
        bool readPrivate = false;
        std::optional<Place> place;

        // Holds what whoever opens the conversation later must not read.
        bool isSensitive() const;
        // An answer that can be gone back to, and one that can be learnt from.
        bool isClean() const;
        bool isVerified() const { return isClean() && !asksBack && !tainted; }
    };
    // Only the words, before the person reads them: they are then there whatever ends the program.
    Task<> keepWords(Turn turn);
    // What else follows from a turn: what the model is given of it, the summary, what is learnt.
    Task<> keepRest(Turn turn);
    // How a request ended that has no answer: with a question, a failure or a stop, in words for the person.
    Task<> keepEnd(Place place, QString text);
    void addToHistory(const QString& request, const QString& answer);
    // A request that was stopped or failed: "try again" and "in Vietnamese, please" mean nothing without it.
    void addUnfinished(const Turn& turn);

    bool learns() const;
    void cancelLearning() { m_consolidator.cancelPending(); }
    // After everything was erased.
    void forgetAll();
    // What the person does with conversations goes on by itself. It must end before this does.
    Task<bool> waitUntilIdle(Duration limit) { return m_work.waitUntilIdle(m_clock, limit); }

private:
    Task<> refreshRecent();
    void tellFailure(const Error& error);
    Task<> sumUp(Turn turn);
    void leaveActive(Duration learnAfter);
    void reset();
    bool isSilent() const;
    void forgetTurns();
    void add(const Turn& turn, bool isClean);

    ThreadStore& m_threads;
    MemoryStore& m_memory;
    MemoryConsolidator& m_consolidator;
    Settings& m_settings;
    Clock& m_clock;
    Activity m_work;

    Observable<QString> m_active;
    Observable<std::vector<ThreadStore::Thread>> m_recent;
    QString m_summary;
    // The last answer, or when the person opened it.
    QDateTime m_lastUsed;
    std::vector<Message> m_history;
    EarlierRuns m_earlierRuns;
    LeftOpen m_leftOpen;
    // Since a turn for which outside content was read. Turns that come from the store are never such.
    bool m_holdsOutsideText = false;
    std::vector<PrivateAnswer> m_privateAnswers;
    bool m_isFailureTold = false;
    // Counts what the person did, so that a thread which finishes loading does not undo it.
    int m_changes = 0;
};

} // namespace orvane
