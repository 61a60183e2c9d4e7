#include "shell/KernelClient.h"

#include "foundation/Announcements.h"
#include "foundation/OrvaneLog.h"
#include "safety/SendBook.h"
#include "voice/SpokenText.h"

namespace orvane {

using Role = ChatMessage::MessageRole;

KernelClient::KernelClient(OrvaneKernel& kernel, Clock& clock, Settings& settings,
                           NotificationCenter& notifications)
    : isMuted(settings.boolean("orvane.voice.muted").value_or(false)),
      m_kernel(kernel),
      m_clock(clock),
      m_notifications(notifications),
      m_states(kernel.state().observe([this](const OrvaneKernel::State& state) {
          if (state != OrvaneKernel::State::idle) return;
          // What waits belongs to the conversation in view, so that stays until it is done.
          startNextWaiting();
          if (m_kernel.isBusy()) return;
          for (const auto& work : std::exchange(m_afterwards, {})) work();
      })),
      m_storeFailures(kernel.conversations().storeFails.connect([this] { sayThatNothingIsKept(); })),
      m_muting(
          isMuted.observe([&settings](const bool& muted) { settings.set("orvane.voice.muted", muted); })) {}

void KernelClient::add(Role role, const QString& text) {
    messages.update(
        [&](auto& lines) { lines.push_back({.role = role, .content = text, .timestamp = m_clock.now()}); });
}

void KernelClient::sayThatNothingIsKept() {
    static const QString en =
        "⚠️ Chats can’t be read or saved right now. Please check whether the disk is full.";
    static const QString vi = "⚠️ Hiện không đọc và lưu được các cuộc trò chuyện. "
                              "Bạn xem ổ đĩa có bị đầy không nhé.";
    say(language() == AppLanguage::vi ? vi : en);
}

bool KernelClient::send(const QString& words, RequestChannel channel) {
    auto text = words.trimmed();
    if (text.isEmpty()) return false;
    // Much that people write holds "stop it" and means something else.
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
        add(Role::user, text);
        spawn(undoLastSend(), "Undo");
        return true;
    }
    auto command = LifecycleCommand::match(text);
    if (command && std::holds_alternative<GestureCommand>(*command)) {
        add(Role::user, text);
        perform(*command);
        return true;
    }
    if (!m_kernel.isBusy()) {
        dispatch({text, channel}, false);
        return true;
    }
    if (std::exchange(m_awaitsReply, false)) {
        // The kernel is only finishing the turn in which it asked.
        m_store.enqueueReply(text, channel);
        add(Role::user, text);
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
    OrvaneLog::ui.info("[Chat] Busy; waiting (" + QString::number(*place) + "): '" + personal(text.left(40))
                       + "'");
    add(Role::user, text);
    add(Role::assistant, L10n::format(L10n::Key::queuedRequest, language(), {*place}));
    return true;
}

void KernelClient::dispatch(const ConversationStore::QueuedRequest& request, bool shown) {
    endDraft();
    m_awaitsReply = false;
    if (!shown) add(Role::user, request.text);
    pendingApproval.set({});
    if (auto command = LifecycleCommand::match(request.text)) {
        perform(*command);
        return startNextWaiting();
    }
    isThinking.set(true);
    m_current = {request.text, request.channel};
    if (!m_kernel.ask(request.text, request.channel))
        handleKernelEvent(AgentEvent::Failed{"The kernel is not running."});
}

// One at a time, whenever the kernel has become idle.
void KernelClient::startNextWaiting() {
    if (m_kernel.isBusy() || m_current || m_awaitsReply) return;
    if (auto next = m_store.dequeueNext()) dispatch(*next, true);
}

void KernelClient::stopAll() {
    m_store.clearQueue();
    m_awaitsReply = false;
    endDraft();
    m_notifications.post(Announcement::orvaneStopped);
    m_kernel.alarms().stop();
    m_kernel.cancel();
    isThinking.set(false);
    pendingApproval.set({});
    m_current.reset();
}

Task<bool> KernelClient::shutDown() {
    // Nobody answers an alarm by that.
    m_kernel.alarms().end();
    // The kernel becomes idle on the way, and nothing may begin then.
    stopAll();
    return m_kernel.shutDown();
}

Task<> KernelClient::undoLastSend() {
    bool undone = false;
    if (onUndo) undone = co_await onUndo();
    reply(undone ? L10n::Key::undoPressed : L10n::Key::undoGone);
}

void KernelClient::perform(const LifecycleCommand::Command& command) {
    using LifecycleCommand::Simple;
    if (auto* gesture = std::get_if<GestureCommand>(&command)) {
        auto on = onGestures ? onGestures(*gesture) : std::nullopt;
        return reply(!on   ? L10n::Key::gesturesNeedCamera
                     : *on ? L10n::Key::gesturesOn
                           : L10n::Key::gesturesOff);
    }
    if (auto* change = std::get_if<LifecycleCommand::SwitchLanguage>(&command)) {
        m_kernel.languageMode().set(change->language);
    }
    add(Role::assistant, LifecycleCommand::reply(command, language()));
    isThinking.set(false);
    if (!std::holds_alternative<Simple>(command)) return;

    auto fallAsleep = [this](const char* how) {
        isSleeping.set(true);
        m_notifications.post(how);
    };
    // Who is woken meanwhile stays awake.
    m_fallingAsleep.end();
    switch (std::get<Simple>(command)) {
    case Simple::goodbye:
        m_fallingAsleep = m_clock.after(3s, [fallAsleep] { fallAsleep(Announcement::orvaneSleep); });
        break;
    case Simple::sleep:
        fallAsleep(Announcement::orvaneSleepImmediate);
        break;
    case Simple::wake:
        isSleeping.set(false);
        m_notifications.post(Announcement::orvaneWake);
        break;
    case Simple::shutdown:
        m_fallingAsleep =
            m_clock.after(2500ms, [this] { m_notifications.post(Announcement::orvaneShutdown); });
        break;
    }
}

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
        // Who stopped it knows.
        if (failed->kind != Failed::Kind::stopped) add(Role::assistant, chatLine(*failed, language()));
        isThinking.set(false);
        pendingApproval.set({});
        m_current.reset();
    }
}

void KernelClient::showDraft(const QString& text) {
    messages.update([&](auto& lines) {
        auto draft = std::find_if(lines.rbegin(), lines.rend(),
                                  [&](const ChatMessage& line) { return line.id == m_store.draftMessageID; });
        if (m_store.draftMessageID && draft != lines.rend()) {
            draft->content = text;
            return;
        }
        ChatMessage line{
            .role = Role::assistant, .content = text, .isDraft = true, .timestamp = m_clock.now()};
        m_store.draftMessageID = line.id;
        lines.push_back(std::move(line));
    });
}

void KernelClient::finishAnswer(const AgentEvent::Answer& answer) {
    showDraft(answer.text);
    messages.update([&](auto& lines) {
        for (auto& line : lines) {
            if (line.id == m_store.draftMessageID) line.isDraft = false;
        }
    });
    endDraft();
    m_store.recordReply(answer.text);
    // Who stopped the request meanwhile has gone on.
    m_awaitsReply = m_current && answer.asksBack;
    isThinking.set(false);
    pendingApproval.set({});
    m_current.reset();
}

// ---- Conversations

void KernelClient::whenIdle(std::function<void()> work) {
    if (m_kernel.isBusy()) {
        m_afterwards.push_back(std::move(work));
    } else {
        work();
    }
}

void KernelClient::startNewChat() {
    m_store.clearQueue();
    whenIdle([this] {
        endDraft();
        messages.set({});
        spawn(m_kernel.conversations().startNew(), "New conversation");
    });
}

void KernelClient::selectThread(const QString& thread) {
    whenIdle(
        [this, thread] { spawn(show(m_kernel.conversations().switchTo(thread)), "Opening a conversation"); });
}

void KernelClient::deleteThread(const QString& thread) {
    if (m_kernel.conversations().activeThread().get() == thread) m_store.clearQueue();
    whenIdle([this, thread] {
        if (m_kernel.conversations().activeThread().get() == thread) messages.set({});
        spawn(m_kernel.conversations().remove(thread), "Deleting a conversation");
    });
}

void KernelClient::clearAllThreads() {
    m_store.clearQueue();
    whenIdle([this] {
        messages.set({});
        spawn(m_kernel.conversations().removeAll(), "Deleting all conversations");
    });
}

// Nothing comes back when the person went on elsewhere meanwhile; what they see then stays.
Task<> KernelClient::show(Task<Conversations::StoredMessages> loading) {
    auto stored = co_await loading;
    if (stored.empty()) co_return;
    std::vector<ChatMessage> lines;
    for (const auto& message : stored) {
        lines.push_back({.role = message.role == "user" ? Role::user : Role::assistant,
                         .content = message.content,
                         .timestamp = message.createdAt});
    }
    endDraft();
    messages.set(std::move(lines));
}

} // namespace orvane
