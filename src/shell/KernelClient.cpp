/*
 * Turns the person's words into requests, commands or conversation changes, and the kernel's
 * events into chat lines. send() settles some words at once and passes the rest to dispatch() or
 * to the queue in the store. An answer or failure clears m_current, and the kernel's idle state
 * then calls startNextWaiting(), which takes requests and changes in the order they were made.
 * m_current and m_isChanging block that step until they are cleared; m_awaitsReply keeps waiting
 * requests back until the person has replied.
 */
#include "shell/KernelClient.h"

#include "foundation/OrvaneLog.h"
#include "safety/SendBook.h"
#include "voice/SpokenText.h"

namespace orvane {

using MessageRole = ChatMessage::MessageRole;

// The observers use the store, m_current and m_changes. The subscriptions are declared after these
// members, so they are made later and destroyed earlier.
KernelClient::KernelClient(OrvaneKernel& kernel, Clock& clock, Settings& settings)
    : isMuted(settings.boolean(mutedSetting).value_or(false)),
      m_kernel(kernel),
      m_clock(clock),
      m_states(kernel.state().observe([this](const OrvaneKernel::State& state) {
          if (state == OrvaneKernel::State::idle) startNextWaiting();
      })),
      m_storeFailures(kernel.conversations().storeFails.connect([this] { sayThatNothingIsKept(); })),
      m_muting(isMuted.observe([&settings](const bool& muted) { settings.set(mutedSetting, muted); })) {}

void KernelClient::add(MessageRole role, const QString& text) {
    messages.update(
        [&](auto& lines) { lines.push_back({.role = role, .content = text, .timestamp = m_clock.now()}); });
}

void KernelClient::tell(L10n::Key text, const JsonArray& arguments) {
    auto news = L10n::format(text, language(), arguments);
    say(news);
    told.send(news);
}

void KernelClient::sayThatNothingIsKept() {
    static const QString en =
        "⚠️ Chats can’t be read or saved right now. Please check whether the disk is full.";
    static const QString vi = "⚠️ Hiện không đọc và lưu được các cuộc trò chuyện. "
                              "Bạn xem ổ đĩa có bị đầy không nhé.";
    say(language() == AppLanguage::vi ? vi : en);
}

// The order of the checks matters: a stop, an answer to an alarm, an undo and a gesture command
// act at once, even while the kernel is busy, and take no place in the queue. False means that the
// words were blank or the queue was full.
bool KernelClient::send(const QString& words, RequestChannel channel) {
    auto text = words.trimmed();
    if (text.isEmpty()) return false;
    // Typed text often contains "stop it" with another meaning.
    bool isStop = channel == RequestChannel::voice ? SpokenText::isStop(text) : SpokenText::isBareStop(text);
    if (isStop) {
        stopAll();
        return true;
    }
    if (m_kernel.alarms().ringing().get()) {
        auto reply = AlarmClock::reply(text);
        if (reply == AlarmClock::Reply::stop) m_kernel.alarms().stop();
        if (reply == AlarmClock::Reply::snooze) m_kernel.alarms().snooze();
        if (reply) return true;
    }
    if (SendBook::asksUndo(text)) {
        add(MessageRole::user, text);
        spawn(undoLastSend(), "Undo");
        return true;
    }
    // Other lifecycle commands keep their place in the queue; dispatch() matches them again when
    // their turn comes.
    auto command = LifecycleCommand::match(text);
    if (command && std::holds_alternative<GestureCommand>(*command)) {
        add(MessageRole::user, text);
        perform(*command);
        return true;
    }
    bool isBusy = m_kernel.isBusy();
    // With an idle kernel the request is stored and the person hears why it waits; goOn() starts
    // it later. With a busy kernel no reason is given and the ordinary queue below applies.
    if (auto reason = waitsFor ? waitsFor() : std::nullopt; reason && !isBusy) {
        bool isTaken = m_store.enqueue(text, channel).has_value();
        if (isTaken) add(MessageRole::user, text);
        isTaken ? replyAloud(*reason) : reply(L10n::Key::queueFull);
        return isTaken;
    }
    // This may pass requests that already wait. After a question the idle kernel holds them back,
    // and the words sent now are the reply.
    if (!isBusy && !m_isChanging) {
        dispatch({text, channel}, false);
        return true;
    }
    // The flag is cleared as it is read, so one message counts as the reply and the next one
    // queues as usual.
    if (isBusy && std::exchange(m_awaitsReply, false)) {
        // The kernel is only finishing the turn in which it asked.
        m_store.enqueueReply(text, channel);
        // The reply now comes before each waiting change. A count of 0 becomes 1, so that change
        // cannot run until the reply has been dispatched.
        for (auto& change : m_changes) ++change.requestsBefore;
        add(MessageRole::user, text);
        isThinking.set(true);
        return true;
    }
    auto place = m_store.enqueue(text, channel);
    if (!place) {
        OrvaneLog::ui.info("[Chat] Busy and three already waiting, not taken: '" + personal(text.left(40))
                           + "'");
        reply(L10n::Key::queueFull);
        return false;
    }
    add(MessageRole::user, text);
    // Only another conversation is opening, which is too quick to mention.
    if (!isBusy) return true;
    OrvaneLog::ui.info("[Chat] Busy; waiting (" + QString::number(*place) + "): '" + personal(text.left(40))
                       + "'");
    add(MessageRole::assistant, L10n::format(L10n::Key::queuedRequest, language(), {*place}));
    return true;
}

// `shown` is true for queued requests, whose line was added when they were queued. endDraft() lets
// go of the previous draft, so that this answer begins a line of its own.
void KernelClient::dispatch(const ConversationStore::QueuedRequest& request, bool shown) {
    endDraft();
    m_awaitsReply = false;
    if (!shown) add(MessageRole::user, request.text);
    pendingApproval.set({});
    // A command is not passed to the kernel, so no idle state would follow to start the next
    // request. The queue is moved on here instead.
    if (auto command = LifecycleCommand::match(request.text)) {
        perform(*command);
        return startNextWaiting();
    }
    isThinking.set(true);
    m_current = {request.text, request.channel};
    m_channel = request.channel;
    // A refused request ends like a failed one, which clears m_current. Otherwise
    // startNextWaiting() would keep returning early.
    if (!m_kernel.ask(request.text, request.channel))
        handleKernelEvent(AgentEvent::Failed{"The kernel is not running."});
}

// Has no effect while a request or change runs. Changes are checked before the hold from waitsFor,
// so another conversation can be opened while requests are held back.
void KernelClient::startNextWaiting() {
    if (m_kernel.isBusy() || m_current || m_isChanging) return;
    bool isHeldBack = waitsFor && waitsFor();
    // A person who turns to another conversation is not answering the question in this one.
    if (!m_changes.empty() && (m_changes.front().requestsBefore == 0 || m_awaitsReply))
        return spawn(performNextChange(), "Changing the conversation");
    if (m_awaitsReply || isHeldBack) return;
    auto next = m_store.dequeueNext();
    if (!next) return;
    // No count falls below 0: the first change has at least 1 here, and later changes have at
    // least as many. With two requests, a change and then a third request, the count goes 2, 1, 0,
    // and the change runs before the third request.
    for (auto& change : m_changes) --change.requestsBefore;
    dispatch(*next, true);
}

// Waiting changes are kept. With their counts at 0 they come next, as no request is left before
// them.
void KernelClient::clearQueue() {
    m_store.clearQueue();
    for (auto& change : m_changes) change.requestsBefore = 0;
}

// The queue is emptied before the kernel is cancelled, so that the idle state that follows finds
// no request to start.
void KernelClient::stopAll() {
    clearQueue();
    m_awaitsReply = false;
    endDraft();
    stopped.send();
    m_kernel.alarms().stop();
    m_kernel.personChoice().declineAll();
    m_kernel.documents().choice.declineAll();
    m_kernel.cancel();
    isThinking.set(false);
    pendingApproval.set({});
    m_current.reset();
}

Task<bool> KernelClient::shutDown() {
    // Quitting does not count as an answer to an alarm.
    m_kernel.alarms().end();
    // The kernel becomes idle while it shuts down, and must not start a waiting request then.
    stopAll();
    return m_kernel.shutDown();
}

Task<> KernelClient::undoLastSend() {
    bool undone = false;
    if (auto press = m_kernel.sendBook().takeUndo()) undone = co_await press();
    reply(undone ? L10n::Key::undoPressed : L10n::Key::undoGone);
}

void KernelClient::replyAloud(const QString& text) {
    add(MessageRole::assistant, text);
    // Remembered, so that its echo in the microphone is not taken for a request.
    m_store.recordReply(text);
    replied.send(text);
}

// Goodbye and shutdown share m_fallingAsleep, so this cancels a pending quit too. It must come
// before the early return, because Orvane still counts as awake during the countdown.
void KernelClient::wake() {
    m_fallingAsleep.end();
    if (!isSleeping.get()) return;
    isSleeping.set(false);
    woke.send();
}

void KernelClient::perform(const LifecycleCommand::Command& command) {
    using LifecycleCommand::Simple;
    if (auto* gesture = std::get_if<GestureCommand>(&command)) {
        auto on = onGestures ? onGestures(*gesture) : std::nullopt;
        auto key = !on ? L10n::Key::gesturesNeedCamera : *on ? L10n::Key::gesturesOn : L10n::Key::gesturesOff;
        return replyAloud(L10n::text(key, language()));
    }
    // The language is set before the reply is composed, so that the reply follows the switch.
    if (auto* change = std::get_if<LifecycleCommand::SwitchLanguage>(&command)) {
        m_kernel.languageMode().set(change->language);
    }
    auto text = LifecycleCommand::reply(command, language());
    isThinking.set(false);
    if (!std::holds_alternative<Simple>(command)) return replyAloud(text);
    // Orvane falls asleep without speaking.
    bool isSilent = std::get<Simple>(command) == Simple::sleep;
    if (isSilent) add(MessageRole::assistant, text);
    if (!isSilent) replyAloud(text);

    auto fallAsleep = [this] {
        isSleeping.set(true);
        fellAsleep.send();
    };
    // A new command cancels a pending sleep.
    m_fallingAsleep.end();
    // Sleep follows goodbye after 3 s, and onShutDown runs after 2.5 s, unless wake() or another
    // simple command ends the timer first. Unlike wake(), the wake command sends `woke` even if
    // Orvane is awake.
    switch (std::get<Simple>(command)) {
    case Simple::goodbye:
        m_fallingAsleep = m_clock.after(3s, fallAsleep);
        break;
    case Simple::sleep:
        fallAsleep();
        break;
    case Simple::wake:
        isSleeping.set(false);
        woke.send();
        break;
    case Simple::shutdown:
        m_fallingAsleep = m_clock.after(2500ms, [this] {
            if (onShutDown) onShutDown();
        });
        break;
    }
}

// isThinking stays true through approvals and tool steps until an answer or failure. A tool event
// already ends the wait for approval.
void KernelClient::handleKernelEvent(const AgentEvent::Event& event) {
    using namespace AgentEvent;
    if (std::holds_alternative<Thinking>(event) || std::holds_alternative<Progress>(event)) {
        isThinking.set(true);
    } else if (auto* waiting = std::get_if<AwaitingApproval>(&event)) {
        isThinking.set(true);
        pendingApproval.set(*waiting);
    } else if (std::holds_alternative<ToolStarted>(event) || std::holds_alternative<ToolFinished>(event)) {
        pendingApproval.set({});
    } else if (auto* draft = std::get_if<AnswerDraft>(&event)) {
        showDraft(draft->text);
    } else if (auto* answer = std::get_if<Answer>(&event)) {
        finishAnswer(*answer);
    } else if (auto* failed = std::get_if<Failed>(&event)) {
        endDraft();
        // The person who stopped the request needs no message, unless something had been sent.
        if (failed->kind != Failed::Kind::stopped || failed->pressedSend)
            add(MessageRole::assistant, chatLine(*failed, language()));
        isThinking.set(false);
        pendingApproval.set({});
        m_current.reset();
    }
}

// Replaces the whole content, so `text` must be the full answer so far, not an addition. If the
// draft's line is gone, for example because the view was emptied, a new line is begun.
void KernelClient::showDraft(const QString& text) {
    messages.update([&](auto& lines) {
        auto draft = std::find_if(lines.rbegin(), lines.rend(),
                                  [&](const ChatMessage& line) { return line.id == m_store.draftMessageID; });
        if (m_store.draftMessageID && draft != lines.rend()) {
            draft->content = text;
            return;
        }
        ChatMessage line{
            .role = MessageRole::assistant, .content = text, .isDraft = true, .timestamp = m_clock.now()};
        m_store.draftMessageID = line.id;
        lines.push_back(std::move(line));
    });
}

// showDraft() comes first, so that an answer without earlier drafts gets a line too. endDraft()
// forgets the id, so it must come after the loop that looks for it.
void KernelClient::finishAnswer(const AgentEvent::Answer& answer) {
    showDraft(answer.text);
    messages.update([&](auto& lines) {
        for (auto& line : lines) {
            if (line.id == m_store.draftMessageID) line.isDraft = false;
        }
    });
    endDraft();
    m_store.recordReply(answer.text);
    // If the person has stopped the request meanwhile, no reply is awaited.
    m_awaitsReply = m_current && answer.asksBack;
    isThinking.set(false);
    pendingApproval.set({});
    m_current.reset();
}

// ---- Conversations

void KernelClient::change(Change change) {
    // The number of requests waiting now fixes the change's place: those run before it, later ones
    // after it.
    m_changes.push_back({m_store.waitingRequests().size(), std::move(change)});
    startNextWaiting();
}

Task<> KernelClient::performNextChange() {
    m_isChanging = true;
    // Moved into a local, so that the function and the thread it captured live until the awaited
    // work ends, while new changes may join the deque.
    auto perform = std::move(m_changes.front().perform);
    m_changes.pop_front();
    auto lines = co_await perform();
    m_isChanging = m_awaitsReply = false;
    if (lines) {
        endDraft();
        // Requests that were made meanwhile belong to the new conversation.
        for (const auto& request : m_store.waitingRequests())
            lines->push_back(
                {.role = MessageRole::user, .content = request.text, .timestamp = m_clock.now()});
        messages.set(std::move(*lines));
    }
    startNextWaiting();
}

// A running request is not stopped; the change waits until it has ended.
void KernelClient::startNewChat() {
    clearQueue();
    // Clears the view at once, even if a stopped request is still ending.
    if (!m_current) messages.set({});
    change([this] { return emptied(m_kernel.conversations().startNew()); });
}

// The queue is kept, so requests that already wait are answered in the old conversation before the
// switch.
void KernelClient::selectThread(const QString& thread) {
    change([this, thread] { return lines(m_kernel.conversations().switchTo(thread)); });
}

void KernelClient::deleteThread(const QString& thread) {
    // removed() tests this again, because an earlier change may open another conversation before
    // this one runs.
    if (m_kernel.conversations().activeThread().get() == thread) clearQueue();
    change([this, thread] { return removed(thread); });
}

void KernelClient::clearAllThreads() {
    clearQueue();
    change([this] { return emptied(m_kernel.conversations().removeAll()); });
}

Task<> KernelClient::loadThreadHistory() {
    auto stored = co_await lines(m_kernel.conversations().loadInitial());
    if (stored) messages.set(std::move(*stored));
}

// Loading gives nothing if the person has moved on meanwhile. The view then stays as it is.
Task<std::optional<KernelClient::Lines>> KernelClient::lines(Task<Conversations::StoredMessages> loading) {
    auto stored = co_await loading;
    if (stored.empty()) co_return std::nullopt;
    Lines lines;
    auto add = [&](MessageRole role, const QString& content, const QDateTime& time) {
        lines.push_back({.role = role, .content = content, .timestamp = time});
    };
    // Every request ends with a line from Orvane, unless the whole program ended first.
    auto endRequest = [&] {
        // Stored as user, user, assistant, the lines become user, cut-off notice, user, assistant.
        // The notice takes the time of the request it follows.
        if (lines.empty() || lines.back().role != MessageRole::user) return;
        add(MessageRole::assistant, "⚠️ " + L10n::text(L10n::Key::requestCutOff, language()),
            lines.back().timestamp);
    };
    for (const auto& message : stored) {
        bool isRequest = message.role == "user";
        if (isRequest) endRequest();
        add(isRequest ? MessageRole::user : MessageRole::assistant, message.content, message.createdAt);
    }
    endRequest();
    co_return lines;
}

// Returns empty lines, not nothing, so performNextChange() replaces the view and leaves only the
// requests made meanwhile.
Task<std::optional<KernelClient::Lines>> KernelClient::emptied(Task<> work) {
    messages.set({});
    co_await work;
    co_return Lines();
}

// `thread` is taken by value, because the coroutine may outlive the caller's string. Removing a
// conversation that is not in view returns nothing, so the view stays.
Task<std::optional<KernelClient::Lines>> KernelClient::removed(QString thread) {
    auto& conversations = m_kernel.conversations();
    if (conversations.activeThread().get() == thread) {
        auto lines = co_await emptied(conversations.remove(thread));
        co_return lines;
    }
    co_await conversations.remove(thread);
    co_return std::nullopt;
}

} // namespace orvane
