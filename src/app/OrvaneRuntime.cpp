/*
 * Joins the parts that run after the setup by giving each one callbacks into the others. Requests
 * typed in the chat, spoken, or given by the island's yes button all pass through send(), which
 * hands them to the client or shows the model offer. Changes travel back through observers that
 * copy the state of kernel, client, voice and models to the island, the chat and the orb. The
 * callbacks hold `this` or references to members, so the object must stay at one address, and what
 * watch() collects lives as long as the runtime.
 */
#include "app/OrvaneRuntime.h"

#include "foundation/OrvaneLog.h"
#include "platform/Accessibility.h"
#include "platform/AlertSounds.h"
#include "platform/Appearance.h"
#include "platform/Clipboard.h"
#include "screen/TextInserter.h"
#include "ui/choosers/FileChooserModel.h"
#include "ui/choosers/PersonChooserModel.h"
#include "ui/settings/KeyNames.h"

#include <QPointer>

namespace orvane {

// The file chooser can be gone before the picture is ready, so it is held by a QPointer that turns
// null and is tested after the wait. The path is taken by value because the coroutine outlives the
// call that started it. A file without a picture is passed over.
static Task<> addPicture(DocumentReader& reader, QPointer<FileChooserModel> chooser, QString path) {
    auto picture = co_await reader.picture(path, QSize(336, 436), {});
    if (chooser && !picture.isNull()) chooser->addPicture(path, picture);
}

// The callback is stored in the model itself, so it holds only a QPointer to the model and owns
// nothing. The reader is held by reference and belongs to the kernel, which must outlive the
// chooser.
static std::unique_ptr<FileChooserModel> fileChooser(OrvaneCore& core) {
    auto model = std::make_unique<FileChooserModel>(core.clock, core.folders.home);
    auto& reader = core.kernel->documents().reader;
    model->onNeedsPicture = [&reader, chooser = QPointer(model.get())](const QString& path) {
        spawn(addPicture(reader, chooser, path), "Looking at a file");
    };
    return model;
}

// Members are built in the order of their declaration in the header, not of this list: m_chat must
// precede m_controller, and m_replies must precede m_requests and m_activity, which receive
// references to it. The subscriptions are declared after the chat, the orb and the voice parts, so
// they are destroyed before the parts their callbacks use.
OrvaneRuntime::OrvaneRuntime(Services services)
    : m_core(services.core),
      m_client(services.client),
      m_island(services.island),
      m_models(services.models),
      m_chat(m_core.clock, m_island),
      m_controller(m_island, m_chat,
                   {.engine = services.engine,
                    .displays = m_core.computer.displays,
                    .apps = m_core.computer.apps,
                    .focus = m_core.focus,
                    .notifications = m_core.notifications,
                    .language = m_core.kernel->languageMode(),
                    .airGap = m_core.kernel->airGap(),
                    .models = &m_core.models}),
      m_vault(m_core, m_client, m_island),
      m_permissions(m_core, m_island),
      m_tabs(m_core, m_island),
      m_sendPreview(m_core, services.engine, m_island),
      m_personChooser(m_core.kernel->personChoice(), std::make_unique<PersonChooserModel>(m_core.clock),
                      {"choosers/PersonChooserView", L10n::Key::choosePersonTitle}, m_core, services.engine,
                      m_island),
      m_fileChooser(m_core.kernel->documents().choice, fileChooser(m_core),
                    {"choosers/FileChooserView", L10n::Key::chooseFileTitle}, m_core, services.engine,
                    m_island),
      m_gestures(m_core, services.engine, m_island),
      m_replies(m_core.computer.speechOutput, m_core.settings, m_core.clock),
      m_requests({.computer = m_core.computer,
                  .clock = m_core.clock,
                  .settings = m_core.settings,
                  .language = m_core.kernel->languageMode(),
                  .speech = m_core.speech,
                  .wakeSpeech = m_core.wakeSpeech,
                  .client = m_client,
                  .replies = m_replies}),
      m_orb({.engine = services.engine,
             .displays = m_core.computer.displays,
             .clock = m_core.clock,
             .settings = m_core.settings}),
      m_activity({.clock = m_core.clock,
                  .kernel = *m_core.kernel,
                  .client = m_client,
                  .replies = m_replies,
                  .requests = m_requests,
                  .island = m_island}),
      m_heard(*m_core.kernel, {.chat =
                                   [this](const AgentEvent::Event& event) {
                                       // Both parts are declared before m_heard, so they exist
                                       // when its first event arrives.
                                       m_replies.handleKernelEvent(event);
                                       m_requests.handleKernelEvent(event);
                                   }}),
      m_chatKey(m_core.computer.hotKeys, m_core.clock) {
    // Callbacks are set only here, when every member exists, since many of them reach several
    // members.
    connectKernel();
    connectIsland();
    connectChat();
    connectScreen();
    connectSleep();
    connectVoice();
    connectHand();
    connectOrb();
    takeChatKey();
}

// The preview and the camera work in a circle: the preview says when it needs the camera, the
// gestures then watch for a thumb, and they report the thumb or a dark picture back to the
// preview.
void OrvaneRuntime::connectHand() {
    m_client.onGestures = [this](GestureCommand command) { return m_gestures.turn(command); };
    m_gestures.onThumbsUp = [this] { m_sendPreview.thumbsUp(); };
    m_gestures.onCameraDark = [this](bool dark) { m_sendPreview.setCameraDark(dark); };
    m_sendPreview.onNeedsCamera = [this](bool needed) { return m_gestures.watchForThumb(needed); };
}

void OrvaneRuntime::testThumb(std::function<void()> onSeen) {
    m_sendPreview.onThumbTested = std::move(onSeen);
    // Asks the stored function, because `onSeen` has been moved from and its state is no longer
    // defined. An empty function gives false here, which ends the test.
    m_gestures.testThumb(bool(m_sendPreview.onThumbTested));
}

void OrvaneRuntime::letGo() {
    // Comes first because insertAnswer() and bringToSignIn() run on this lifetime's stop token and
    // may still be waiting to take the screen.
    m_life.end();
    m_chatKey.letGo();
    m_requests.end();
    m_gestures.end();
    m_orb.end();
}

// A request that is made during the download waits for the model.
std::optional<QString> OrvaneRuntime::waitForModel() const {
    const auto& models = m_core.models.state();
    // Empty has two meanings here: the model is there, or nothing is being downloaded. send()
    // therefore asks hasModel() separately before it relies on this text.
    if (m_core.hasModel() || !models.isOperationActive) return {};
    // The time left may be unknown, and then the text promises none. A known value of zero still
    // counts as known.
    if (!models.secondsLeft) return L10n::text(L10n::Key::answersWithModel, language());
    return L10n::format(L10n::Key::answersWithModelIn, language(),
                        {IslandController::timeLeft(*models.secondsLeft, language())});
}

void OrvaneRuntime::connectKernel() {
    // The client and send() ask the same function, so they agree on when a request may wait.
    m_client.waitsFor = [this] { return waitForModel(); };
    watch(m_core.models.observe([this](const ModelStatus::State& models) {
        // Requests that were held back during the download are taken up again here.
        if (models.phase.kind == ModelStatus::Phase::Kind::ready) m_client.goOn();
    }));
    auto& kernel = *m_core.kernel;
    // Only working and idle move the island. Any other state leaves the card as it is.
    watch(kernel.state().observe([this](const OrvaneKernel::State& state) {
        bool idle = state == OrvaneKernel::State::idle;
        if (state == OrvaneKernel::State::working) m_island.apply(IslandState::Start{});
        // A request that ended without an answer must not leave its card behind.
        if (idle && m_island.state().isBusy()) m_island.apply(IslandState::Stop{});
    }));
    watch(m_client.stopped.connect([this] { m_island.apply(IslandState::Stop{}); }));
}

// Wraps a result that is already known, for callbacks that must return a task. The argument is
// worked out before the coroutine starts, so an approval has already reached the router by then.
static Task<bool> answered(bool value) { co_return value; }

using Insertion = IslandModel::Insertion;

// The inserter is only referred to, so the caller must keep it alive until this task ends; text,
// app and scope are copies. Text that was inserted but could not be confirmed counts as unseen,
// not as failed.
static Task<Insertion> put(TextInserter& inserter, QString text, App app, RequestScope scope) {
    auto outcome = co_await inserter.insert(text, app, {}, scope);
    if (outcome.isMissing) co_return Insertion::failed;
    co_return outcome.isConfirmed ? Insertion::seen : Insertion::unseen;
}

// The person clicked to insert the text, so their app gets the keyboard at once.
static Task<Insertion> insertAnswer(OrvaneCore& core, QString text, App app, std::stop_token stop) {
    auto& apps = core.computer.apps;
    apps.activate(app);
    // Waits at most 20 times 50 ms, about one second, for the app to come to the front, and not at
    // all if it is already there. After that the insertion is tried anyway.
    for (int test = 0; test < 20 && apps.frontmost() != app; ++test) co_await core.clock.sleep(50ms, stop);
    auto scope = RequestScope::background(core.clock, stop);
    TextInserter inserter(core.computer, core.clock, core.screen);
    // The function refers to the inserter in this coroutine's frame. That is sound only because
    // the call below is awaited before the frame ends.
    std::function<Task<Insertion>()> work = [&inserter, text, app, scope] {
        return put(inserter, text, app, scope);
    };
    FocusArbitrator::Borrow borrow{.app = app, .reason = "insert text"};
    try {
        // An Error, whether from taking the focus or from inserting, becomes a failed insertion
        // that the island can show, instead of leaving the task.
        co_return co_await core.screen.arbitrator.withTemporaryFocus<Insertion>(borrow, work, scope);
    } catch (const Error& error) {
        OrvaneLog::app.info("[Island] Not inserted: " + error.description);
    }
    co_return Insertion::failed;
}

// Stands in for insertAnswer() when there is no target app, so that onInsert returns a task in
// both cases.
static Task<Insertion> nowhere() { co_return Insertion::failed; }

void OrvaneRuntime::connectIsland() {
    auto& router = m_core.kernel->approvalRouter();
    m_island.onRead = [&router](QUuid id) { router.noteRead(id); };
    m_island.onApprove = [&router](QUuid id) { return answered(router.approveFromNotch(id)); };
    m_island.onDeny = [&router](QUuid id) { router.denyFromNotch(id); };
    m_island.onCopy = [this](const QString& text) { m_core.computer.clipboard.setText(text); };
    m_island.onOpenLink = [this](const QUrl& url) {
        spawn(m_core.computer.apps.open(url), "Opening a link");
    };
    m_island.onInsert = [this](const QString& text) {
        // The target is read before the chat closes, so that closing it cannot change which app
        // receives the text.
        auto app = m_core.focus.target();
        m_controller.closeChat();
        return app ? insertAnswer(m_core, text, *app, m_life.stop()) : nowhere();
    };
    m_island.onOpenChat = [this] { m_controller.openChat(); };
    m_island.onStop = [this] { m_client.stopAll(); };
    // The button sends the word itself as a typed request, in the current language, just as if the
    // person had written it.
    m_island.onAnswerYes = [this] { send(L10n::text(L10n::Key::uiYes, language())); };
    m_island.onNotice = [this](IslandState::Notice notice) { act(notice); };
    m_island.onExplain = [this](AppLanguage language) -> std::optional<QString> {
        // The summary uses the language the island passes in, which may differ from language().
        // Without a recorded trace there is nothing to explain.
        auto record = m_core.trace.last();
        return record ? std::optional(record->summary(language)) : std::nullopt;
    };
}

void OrvaneRuntime::connectChat() {
    // The result matters: false means the request was not taken, and the text stays in the field.
    m_chat.onSend = [this](const QString& text) { return send(text); };
    m_chat.onStopAll = [this] { m_client.stopAll(); };
    m_chat.onStartNewChat = [this] { m_client.startNewChat(); };
    m_chat.onSelectThread = [this](const QString& thread) { m_client.selectThread(thread); };
    m_chat.onDeleteThread = [this](const QString& thread) { m_client.deleteThread(thread); };
    m_chat.onClearAllThreads = [this] { m_client.clearAllThreads(); };

    const auto& reducesMotion = m_core.computer.appearance.reducesMotion;
    watch(reducesMotion.observe([this](bool reduces) { m_chat.setReduceMotion(reduces); }));
    m_chat.setReduceMotion(reducesMotion.get());

    auto& conversations = m_core.kernel->conversations();
    // The list and the marked thread are set together, so a change to either one runs the same
    // function. An empty id means that no thread is active.
    auto showThreads = [this, &conversations] {
        auto active = conversations.activeThread().get();
        m_chat.setThreads(conversations.recent().get(),
                          active.isEmpty() ? std::nullopt : std::optional(active));
    };
    watch(conversations.recent().observe([showThreads](auto&) { showThreads(); }));
    watch(conversations.activeThread().observe([showThreads](auto&) { showThreads(); }));
    watch(m_client.messages.observe([this](auto& messages) { m_chat.setMessages(messages); }));
    watch(m_client.isThinking.observe([this](bool thinking) { m_chat.setThinking(thinking); }));
    watch(m_client.pendingApproval.observe([this](auto& waiting) { m_chat.setPendingApproval(waiting); }));
    // The conversations and the client exist before the runtime, which may start late, so what
    // they already hold is shown at once without waiting for a change.
    showThreads();
    m_chat.setMessages(m_client.messages.get());
}

// Orvane asks before it takes the screen from a person who is using it.
void OrvaneRuntime::connectScreen() {
    auto& arbitrator = m_core.screen.arbitrator;
    m_island.onFocusDecision = [&arbitrator](bool allow) {
        allow ? arbitrator.allowPending() : arbitrator.denyPending();
    };
    // An empty request is passed on too, and this takes the question off the island once it is
    // settled.
    watch(arbitrator.pendingRequest().observe([this](const auto& request) {
        m_island.setPendingFocusRequest(request ? std::optional(IslandModel::FocusRequest{
                                            request->id, request->targetAppName, request->reason})
                                                : std::nullopt);
    }));
    watch(m_core.screen.loginWallMet.connect(
        [this](const App& app) { spawn(bringToSignIn(app), "Bringing an app forward to sign in"); }));
    watch(m_core.screen.pointer.reaching.connect(KeyablePanel::letPass));
    m_core.computer.accessibility.switchOn();
    m_sendPreview.attachedFiles = [this] { return m_core.kernel->attachedFiles(); };
}

// Orvane never reads or types where a password is asked for, so the person must sign in.
Task<> OrvaneRuntime::bringToSignIn(App app) {
    auto name = app.name.isEmpty() ? QString("App") : app.name;
    auto scope = RequestScope::background(m_core.clock, m_life.stop());
    bool mayTakeScreen = co_await m_core.screen.arbitrator.awaitUserYield(name, "sign in", scope);
    // A refusal only keeps the app in the background. The message that a sign-in is needed appears
    // either way.
    if (mayTakeScreen) m_core.computer.apps.activate(app);
    m_island.show(L10n::text(L10n::Key::signInNeeded, language()));
}

// A sleeping Orvane stays out of sight.
void OrvaneRuntime::connectSleep() {
    watch(m_client.fellAsleep.connect([this] {
        m_orb.sleep();
        m_controller.closeChat();
        // Dismissing comes before the message, so that it cannot clear the message away again.
        m_island.apply(IslandState::Dismiss{});
        m_island.show(L10n::text(L10n::Key::sleeping, language()));
    }));
    // Waking opens the chat even if it was closed when Orvane fell asleep.
    watch(m_client.woke.connect([this] {
        m_orb.wake();
        m_controller.openChat();
    }));
}

// A click on the orb stops whatever Orvane is doing. It never approves anything.
void OrvaneRuntime::connectOrb() {
    m_orb.onTap = [this] {
        // Speaking counts as work: while a finished answer is still being read aloud, a click
        // stops it and leaves the chat as it is. Only when all three are quiet does the click open
        // or close the chat.
        bool isAtWork =
            m_client.isThinking.get() || m_replies.isSpeaking.get() || m_client.pendingApproval.get();
        isAtWork ? m_client.stopAll() : m_controller.toggleChat();
    };
    auto& orb = m_orb.model();
    watch(m_client.isThinking.observe([&orb](bool thinking) { orb.setThinking(thinking); }));
    watch(m_replies.isSpeaking.observe([&orb](bool speaking) { orb.setSpeaking(speaking); }));
    watch(m_requests.listeningLevel.observe([&orb](float level) { orb.setLoudness(level); }));
    watch(m_activity.isActive.observe([this](bool active) { m_orb.setActive(active); }));
    m_orb.greet();
}

void OrvaneRuntime::connectVoice() {
    m_replies.setMuted(m_client.isMuted.get());
    m_chat.setMuted(m_client.isMuted.get());
    // The switch in the chat changes only the client's value. The observer below then passes it to
    // the chat and the replies, so the two cannot disagree.
    m_chat.onSetMuted = [this](bool muted) { m_client.isMuted.set(muted); };
    watch(m_client.isMuted.observe([this](bool muted) {
        m_chat.setMuted(muted);
        m_replies.setMuted(muted);
    }));
    watch(m_client.replied.connect([this](const QString& text) { m_replies.speakUnlessMuted(text); }));
    m_sendPreview.onSpeak = [this](const QString& text) {
        // The preview is read aloud only for a spoken request; a typed one stays silent even when
        // sound is on.
        if (m_client.channel() == RequestChannel::voice) m_replies.speakUnlessMuted(text);
    };
    watch(m_replies.isSpeaking.observe([this](bool speaking) { m_island.setSpeaking(speaking); }));
    m_island.onStopSpeaking = [this] { m_replies.stop(); };

    m_chat.onStartListening = [this] { m_requests.startListening(); };
    // With the chat closed, the island shows what is missing.
    m_requests.onModelMissing = [this] {
        m_core.models.refreshSpeechStatus();
        m_models.showForVoice();
        m_controller.closeChat();
    };
    m_requests.onMicrophoneMissing = [this] {
        m_island.apply(IslandState::Raise{IslandState::Notice::microphone});
        m_controller.closeChat();
    };
    m_requests.onFailure = [this](const QString& reason) {
        m_island.show(UserFacingError::message(reason, language()));
    };
    m_requests.onCue = [this](const char* sound) { m_core.computer.alertSounds.play(sound); };
    m_requests.onRequest = [this](const QString& text) {
        // Must come before send(), because the kernel may start working during that call and move
        // the island on.
        m_island.apply(IslandState::Heard{true});
        send(text, RequestChannel::voice);
        // The request was a short command, or there is no model.
        if (!m_core.kernel->isBusy()) m_island.apply(IslandState::Stop{});
    };
    // Serves two observables, so it ignores its argument and reads both values. Holding the key
    // counts as listening: if holding turns true first, the island gets Listen, and when
    // isListening follows, nothing changes and no second Listen is sent. Letting go while
    // isListening is still true keeps the island listening.
    auto showListening = [this](bool) {
        bool holding = m_requests.isHoldingToTalk.get(), listening = m_requests.isListening.get() || holding;
        // Comes before the early return, since the chat also shows whether the key is held, and
        // that can change while listening stays the same.
        m_chat.setListening(listening, holding);
        if (std::exchange(m_isListening, listening) == listening) return;
        if (listening) m_island.apply(IslandState::Listen{});
        if (!listening) m_island.apply(IslandState::Heard{false});
    };
    watch(m_requests.isListening.observe(showListening));
    watch(m_requests.isHoldingToTalk.observe(showListening));
    watch(m_requests.listeningLevel.observe([this](float level) { m_island.setListeningLevel(level); }));
    watch(m_requests.microphone().observe([this](AudioCaptureService::State state) {
        m_island.setCanListen(state == AudioCaptureService::State::running);
    }));
    watch(m_core.models.observe([this](const ModelStatus::State& models) {
        // The model state also changes for other reasons, such as the progress of a download, so
        // the speech models are loaded anew only when their readiness flips.
        if (std::exchange(m_hasSpeechModels, models.speechModelsReady) != models.speechModelsReady)
            m_requests.refreshModels();
    }));
    m_hasSpeechModels = m_core.models.state().speechModelsReady;
    // Comes last, so that every callback and observer above is in place before the voice starts.
    m_requests.begin();
}

void OrvaneRuntime::takeChatKey() {
    // Runs with an empty key as well, so the island's hint follows when no shortcut could be had.
    auto show = [this](const std::optional<QKeyCombination>& key) {
        m_island.setChatKey(KeyNames::of(key));
        OrvaneLog::app.info(key ? "[Island] Chat shortcut registered"
                                : "[Island] Chat shortcut unavailable (⌥Space and ⌃⌥Space are taken)");
    };
    m_chatKey.take({Qt::ALT | Qt::Key_Space, Qt::CTRL | Qt::ALT | Qt::Key_Space},
                   L10n::text(L10n::Key::openChat, m_island.language()),
                   [this] { m_controller.toggleChat(); });
    // The key may already be settled by take(), so the present value is shown before changes are
    // watched.
    show(chatKey().get());
    watch(chatKey().observe(show));
}

void OrvaneRuntime::act(IslandState::Notice notice) {
    if (notice == IslandState::Notice::languageModel) {
        m_models.accept();
    } else if (notice == IslandState::Notice::pictureModel) {
        m_models.acceptForPictures();
    } else if (notice == IslandState::Notice::browserTabs) {
        m_tabs.allow();
    } else if (notice == IslandState::Notice::newVersion) {
        if (onReopen) onReopen();
    } else if (notice == IslandState::Notice::keychain) {
        // The permission test comes last in this chain because it covers a whole group of notices.
        // A notice that fits no branch does nothing.
        m_vault.allow();
    } else if (auto wanted = permission(notice)) {
        m_permissions.ask(*wanted);
        // The permissions pane says what the person can do.
        if (onShowPermissions) onShowPermissions();
    }
}

// Returns whether the request was taken. Without a model and without a download, "snooze" goes to
// the client while an alarm rings; at any other time the same word brings up the model offer and
// returns false.
bool OrvaneRuntime::send(const QString& text, RequestChannel channel) {
    // "Speak Vietnamese" needs no model, nor does "snooze" while an alarm rings.
    bool answersAlarm = m_core.kernel->alarms().ringing().get() && AlarmClock::reply(text);
    // waitForModel() lets a request through during a download, because the client holds it until
    // the model is ready.
    if (m_core.hasModel() || answersAlarm || LifecycleCommand::match(text) || waitForModel())
        return m_client.send(text, channel);
    // The text stays in the field. With the chat closed, the island shows the offer or the progress of the download.
    m_models.show();
    m_controller.closeChat();
    if (onModelMissing) onModelMissing();
    return false;
}

} // namespace orvane
