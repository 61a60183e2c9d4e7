// The kernel as the chat and the island see it: the conversation as lines, whether Orvane thinks, and the call that waits
// for approval. Every request goes through `send`. Main thread.
//
//     if (!client.send(text, RequestChannel::typed)) keepInField(text);
#pragma once

#include "foundation/L10n.h"
#include "kernel/OrvaneKernel.h"
#include "memory/ChatMessage.h"
#include "memory/ConversationStore.h"
#include "voice/LifecycleCommand.h"

namespace orvane {

class KernelClient {
public:
    struct CurrentRequest {
        QString text;
        RequestChannel channel = RequestChannel::typed;
        bool operator==(const CurrentRequest&) const = default;
    };

    KernelClient(OrvaneKernel& kernel, Clock& clock, Settings& settings);

    // Oldest first. The last one may still be growing.
    Observable<std::vector<ChatMessage>> messages;
    Observable<bool> isThinking;
    Observable<std::optional<AgentEvent::AwaitingApproval>> pendingApproval;
    Observable<bool> isSleeping;
    static constexpr auto mutedSetting = "orvane.voice.muted";
    Observable<bool> isMuted;

    // Adds a line from Orvane.
    void say(const QString& text) { add(ChatMessage::MessageRole::assistant, text); }
    // The same for news, which the island shows too.
    void tell(L10n::Key text, const JsonArray& arguments = {});
    Signal<QString> told;
    // Takes a request or a short command, and returns whether it did. Up to three wait while the kernel is busy.
    bool send(const QString& text, RequestChannel channel);
    // Tells the person why requests must wait, such as for a model that is being downloaded; nothing when they need not.
    // Call `goOn` when the wait is over.
    std::function<std::optional<QString>()> waitsFor;
    void goOn() { startNextWaiting(); }
    // Stops the current request, the waiting ones and speech.
    void stopAll();
    Signal<> stopped;
    // The person talks to Orvane, which wakes it or cancels a pending sleep.
    void wake();
    // The person sent Orvane to sleep, or called it. A call counts even if Orvane is awake.
    Signal<> fellAsleep, woke;
    // The person wants Orvane to quit.
    std::function<void()> onShutDown;
    // The channel of the current request, or else of the last one.
    RequestChannel channel() const { return m_channel; }
    // The last answers, oldest first.
    const std::deque<QString>& recentReplies() const { return m_store.recentReplies(); }
    // Call this at the end of the program. True when nothing runs any more.
    Task<bool> shutDown();

    // These change the conversation in view, once the current request has ended.
    void startNewChat();
    void selectThread(const QString& thread);
    void deleteThread(const QString& thread);
    void clearAllThreads();
    // Loads the last conversation at the start.
    Task<> loadThreadHistory();

    // A short reply that was made here, to be spoken.
    Signal<QString> replied;

    // Call this for every event of the conversation's requests.
    void handleKernelEvent(const AgentEvent::Event& event);

    // Switches hand gestures; returns nothing if that is impossible.
    std::function<std::optional<bool>(GestureCommand)> onGestures;

private:
    using Lines = std::vector<ChatMessage>;
    // A change of the conversations. Returns the lines to show, or nothing to keep the present ones.
    using Change = std::function<Task<std::optional<Lines>>()>;

    void dispatch(const ConversationStore::QueuedRequest& request, bool shown);
    // Starts the next waiting request or change, in the order in which the person made them, if the kernel is idle.
    void startNextWaiting();
    void clearQueue();
    void change(Change change);
    Task<> performNextChange();
    void perform(const LifecycleCommand::Command& command);
    Task<> undoLastSend();

    void showDraft(const QString& text);
    void finishAnswer(const AgentEvent::Answer& answer);
    void endDraft() { m_store.draftMessageID.reset(); }

    void add(ChatMessage::MessageRole role, const QString& text);
    void reply(L10n::Key key) { add(ChatMessage::MessageRole::assistant, L10n::text(key, language())); }
    void replyAloud(const QString& text);
    void sayThatNothingIsKept();
    Task<std::optional<Lines>> lines(Task<Conversations::StoredMessages> loading);
    Task<std::optional<Lines>> emptied(Task<> work);
    Task<std::optional<Lines>> removed(QString thread);
    AppLanguage language() const { return m_kernel.languageMode().language(); }

    OrvaneKernel& m_kernel;
    Clock& m_clock;
    ConversationStore m_store;
    std::optional<CurrentRequest> m_current;
    RequestChannel m_channel = RequestChannel::typed;
    // The last answer was a question, so the person's reply comes before the waiting requests.
    bool m_awaitsReply = false;
    struct WaitingChange {
        // How many of the waiting requests come before it.
        size_t requestsBefore = 0;
        Change perform;
    };
    std::deque<WaitingChange> m_changes;
    bool m_isChanging = false;
    Subscription m_fallingAsleep;
    Subscription m_states, m_storeFailures, m_muting;
};

} // namespace orvane
