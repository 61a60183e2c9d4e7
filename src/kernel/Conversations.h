// The current conversation: its thread on the disk, what the model gets of it, and what is learnt from it. Only one is
// active. After 45 minutes of silence the next request begins a new one. Main thread.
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

    static constexpr auto learnsSetting = "orvane.memory.autoLearn";

    Conversations(ThreadStore& threads, MemoryStore& memory, MemoryConsolidator& consolidator,
                  Settings& settings, Clock& clock);

    // Empty while no conversation is active. The next request creates one.
    const Observable<QString>& activeThread() const { return m_active; }
    // The 25 latest, for the chat's drawer.
    const Observable<std::vector<ThreadStore::Thread>>& recent() const { return m_recent; }

    // These return the messages to show, oldest first. `loadInitial` gives the last conversation at the start, unless it
    // went silent.
    Task<StoredMessages> loadInitial();
    // Changes nothing when there is no such thread, or when the person moved on in the meantime.
    Task<StoredMessages> switchTo(QString thread);
    Task<> startNew();

    // Also deletes what was learnt from the conversation, except what the person pinned.
    Task<> remove(QString thread);
    Task<> removeAll();
    Task<std::optional<MemoryConsolidator::ConsolidationReport>> consolidateNow();

    // Where the store keeps a request from the chat.
    struct Place {
        QString thread;
        qint64 message = 0;
    };
    // Stores the person's words before the work begins, so that a crash cannot lose them. Absent when the store fails.
    Task<std::optional<Place>> forRequest(QString request, QString appName);
    // Conversations can be neither read nor stored. Sent once, until the store works again.
    Signal<> storeFails;

    // What the model gets: the last turns, and a summary of the earlier ones.
    const std::vector<Message>& history() const { return m_history; }
    const QString& summary() const { return m_summary; }
    std::vector<QString> earlierRequests() const;
    // The last request, if its answer only asked the person something: "What should I tell Joe?"
    QString requestAskedAbout() const;
    // Runs since Orvane started, or since the person opened this conversation.
    const EarlierRuns& earlierRuns() const { return m_earlierRuns; }
    const LeftOpen& leftOpen() const { return m_leftOpen; }
    bool holdsOutsideText() const { return m_holdsOutsideText; }
    // The answers of this conversation that rest on private text, with their requests.
    struct PrivateAnswer {
        QString request, answer;
        bool operator==(const PrivateAnswer&) const = default;
    };
    const std::vector<PrivateAnswer>& privateAnswers() const { return m_privateAnswers; }
    // The last turns in a few lines, for the model that reads a request.
    QString recentWords() const;
    // What may matter to a request, for the model: the person's profile, earlier turns, past sessions.
    Task<QString> recollection(QString request);

    // Stops learning while the request runs, and keeps a thread that still loads from replacing this one. After a long
    // silence, also drops the pending request.
    void requestBegins();

    // A request that waits while the person answers a question about it.
    std::optional<QString> pendingRequest;
    // The last plan that stopped part way. It stays until the person continues it or deletes a conversation, or another
    // plan stops.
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
        // Outside text was read. The turn is kept, but nothing is learnt from it.
        bool tainted = false;
        // The person's files, clipboard or windows were read.
        bool readPrivate = false;
        std::optional<Place> place;

        // Holds text that must not be readable in the stored conversation.
        bool isSensitive() const;
        // `isClean`: the history may keep the answer. `isVerified`: Orvane may learn from it too.
        bool isClean() const;
        bool isVerified() const { return isClean() && !asksBack && !tainted; }
    };
    // Stores only the words. Call it before the person reads them, so that a crash cannot lose them.
    Task<> keepWords(Turn turn);
    // Does the rest for a turn: the model's history, the summary, learning.
    Task<> keepRest(Turn turn);
    // Stores the end of a request without an answer: a question, a failure or a stop, in words for the person.
    Task<> keepEnd(Place place, QString text);
    void addToHistory(const QString& request, const QString& answer);
    // Adds a stopped or failed request: "try again" and "in Vietnamese, please" mean nothing without it.
    void addUnfinished(const Turn& turn);

    bool learns() const;
    void cancelLearning() { m_consolidator.cancelPending(); }
    // For after a factory reset.
    void forgetAll();
    // The person's changes to conversations run in the background. They must end before this object is destroyed.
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
    // The time of the last answer, or when the person opened the conversation.
    QDateTime m_lastUsed;
    std::vector<Message> m_history;
    EarlierRuns m_earlierRuns;
    LeftOpen m_leftOpen;
    // Outside text was read in this conversation. Stored turns that used tools count too.
    bool m_holdsOutsideText = false;
    std::vector<PrivateAnswer> m_privateAnswers;
    bool m_isFailureTold = false;
    // Counts the person's actions, so that a thread which finishes loading late does not undo them.
    int m_changes = 0;
};

} // namespace orvane
