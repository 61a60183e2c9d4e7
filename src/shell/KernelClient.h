// What the chat and the island know of the kernel: the conversation as lines, whether Orvane thinks, what waits for
// approval. Every request goes through `send`. Main thread.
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
    // Kept among the settings.
    static constexpr auto mutedSetting = "orvane.voice.muted";
    Observable<bool> isMuted;

    // Adds a line of Orvane's own.
    void say(const QString& text) { add(ChatMessage::MessageRole::assistant, text); }
    // The same for news that the person hears of wherever they are.
    void tell(L10n::Key text, const JsonArray& arguments = {});
    Signal<QString> told;
    // Takes a request, or one of the short commands that are settled here. While the kernel is busy up to three wait.
    // False: not taken.
    bool send(const QString& text, RequestChannel channel);
    // What requests wait for before the kernel can have them, in words for the person: a model that is on its way. Nothing
    // when there is no such thing. `goOn` once it has ended.
    std::function<std::optional<QString>()> waitsFor;
    void goOn() { startNextWaiting(); }
    // Everything: the request, those that wait, speech.
    void stopAll();
    Signal<> stopped;
    // The person talks to it: whatever sleep it was in or on its way to, it is awake.
    void wake();
    // The person has sent it to sleep, or is calling it, whether it sleeps or not.
    Signal<> fellAsleep, woke;
    // They want Orvane to quit.
    std::function<void()> onShutDown;
    // How the request that runs, or ran last, reached it.
    RequestChannel channel() const { return m_channel; }
    // The last answers, oldest first.
    const std::deque<QString>& recentReplies() const { return m_store.recentReplies(); }
    // At the end of the program. True when nothing runs any more.
    Task<bool> shutDown();

    // The conversation in view. While a request ends these wait for it.
    void startNewChat();
    void selectThread(const QString& thread);
    void deleteThread(const QString& thread);
    void clearAllThreads();
    // At the start: the last conversation.
    Task<> loadThreadHistory();

    // One of the short replies that are settled here, for those who do not look.
    Signal<QString> replied;

    // For every event of the conversation's requests.
    void handleKernelEvent(const AgentEvent::Event& event);

    // Switches hand gestures; nothing when that cannot be done.
    std::function<std::optional<bool>(GestureCommand)> onGestures;

private:
    using Lines = std::vector<ChatMessage>;
    // What the person did with the conversations. Gives the lines to show from then on; nothing changes without any.
    using Change = std::function<Task<std::optional<Lines>>()>;

    void dispatch(const ConversationStore::QueuedRequest& request, bool shown);
    // What waits, in the order in which the person asked for it, whenever the kernel is idle.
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
    // The last answer was a question: the person's reply comes before what waits.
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
