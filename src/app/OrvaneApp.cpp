/*
 * Ties the parts of the application together, from start to exit. The constructor routes kernel
 * events to the island, the chat and the gestures, and starts the runtime at once if the setup was
 * completed. Otherwise begin decides, after the history has loaded, between the setup and the
 * runtime. Menu entries and settings that need the runtime are connected in startRuntime. Leaving
 * goes through quit, which hides everything first and then lets shutDown wait for the client.
 */
#include "app/OrvaneApp.h"

#include "foundation/OrvaneLog.h"
#include "platform/Appearance.h"
#include "ui/QmlModule.h"
#include "ui/settings/KeyNames.h"
#include "ui/theme/OrvaneIcon.h"
#include "ui/theme/OrvaneTheme.h"

#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QProcess>

#include <unistd.h>

namespace orvane {

// Holds what the last message about the key said: true if it told the person that there is none.
static constexpr auto toldOfNoKey = "orvane.chat.toldOfNoKey";

OrvaneApp::OrvaneApp(OrvaneCore& core)
    : m_core(core),
      m_client(*core.kernel, core.clock, core.settings),
      m_island(core.clock, core.kernel->languageMode().language()),
      m_events(
          *core.kernel,
          {.island = [this](const AgentEvent::Event& event) { m_island.apply(IslandState::Event{event}); },
           .chat = [this](const AgentEvent::Event& event) { m_client.handleKernelEvent(event); },
           .selection =
               [this](const AgentEvent::Event& event, const PhantomSelection& region) {
                   // Without a runtime there are no gestures to show the event, so it is dropped.
                   if (m_runtime) m_runtime->gestures().show(event, region);
               }}),
      m_models(core, m_island),
      m_jobs(core, m_client),
      m_updates(core.settings, core.kernel->airGap().gate(), core.clock, core.folders.downloads),
      m_menuBar(core.kernel->languageMode(), core.kernel->airGap(),
                {.onOpenChat =
                     [this] {
                         // Until the runtime exists there is no chat to toggle; openChat then
                         // brings an open setup to the front.
                         if (!m_runtime) return void(openChat());
                         m_runtime->controller().toggleChat();
                     },
                 .onOpenSettings = [this] { openSettings(); },
                 .onQuit = [this] { quit(); }}) {
    QmlModule::add(m_engine);
    QGuiApplication::setWindowIcon(OrvaneIcon::mark());
    followDesktop();
    followProgram();
    qGuiApp->installEventFilter(this);
    // The settings show the same notices, and the island must not cover them.
    m_settings.onActive = [this](bool active) {
        // An open setup holds the notices back itself. Without this check, leaving the settings
        // would release them while the setup is still on screen.
        if (!m_onboarding.isOpen()) m_island.setNoticesWait(active);
    };
    m_models.onReady = [this] { tellKey(); };
    m_client.onShutDown = [this] { quit(); };
    m_subscriptions.push_back(
        m_client.told.connect([this](const QString& news) { m_island.apply(IslandState::Tell{news}); }));
    m_subscriptions.push_back(m_badges.risen.connect([this](const QString& app, int count) {
        // News that arrives while the kernel is busy is dropped, not kept for later.
        if (m_core.kernel->isBusy()) return;
        auto language = m_core.kernel->languageMode().language();
        m_island.apply(IslandState::Tell{L10n::format(L10n::Key::newMessages, language, {app, count})});
    }));
    if (m_onboarding.isCompleted()) startRuntime();
    spawn(begin(), "Starting");
}

Task<> OrvaneApp::begin() {
    // The application object may be gone when the history has loaded, so the pointer is checked
    // before any member is used.
    QPointer app(this);
    co_await m_client.loadThreadHistory();
    if (!app) co_return;
    // Releases openVault, which may already be waiting if the constructor started the runtime.
    m_hasHistory.finish();
    m_jobs.begin();
    m_alarms.begin();
    tellOfDamage();
    // The runtime may already run, started by the constructor or by the setup while the history
    // was loading.
    if (m_runtime || m_isQuitting) co_return;
    // A person who used Orvane before it had a setup needs none.
    bool isKnown =
        !m_core.kernel->conversations().recent().get().empty() && !SetupModel::isBegun(m_core.settings);
    // Stored conversations alone are not enough: a setup that was begun but not finished opens
    // again.
    if (!isKnown) co_return showSetup();
    m_onboarding.setCompleted();
    startRuntime();
}

// May be called repeatedly; only the first call builds the runtime and connects it. The menu and
// the settings then keep references into it, so it must not be replaced while they are in use.
OrvaneRuntime& OrvaneApp::startRuntime() {
    if (m_runtime) return *m_runtime;
    m_runtime.emplace(OrvaneRuntime::Services{
        .core = m_core, .engine = m_engine, .client = m_client, .island = m_island, .models = m_models});
    m_runtime->onModelMissing = [this] { m_onboarding.showModel(); };
    m_runtime->onReopen = [this] { reopen(); };
    m_runtime->onShowPermissions = [this] { m_settings.show(SettingsPane::permissions); };
    followKey();
    auto& requests = m_runtime->requests();
    auto& gestures = m_runtime->gestures();
    m_menuBar.offerSwitch(L10n::Key::menuToggleMicMute, requests.isMicMuted,
                          [&requests](bool muted) { requests.setMicMuted(muted); });
    // The result of turn is ignored, because offerSwitch sets the mark from isOn after the click.
    // If the camera cannot be used, the mark goes back to off.
    m_menuBar.offerSwitch(L10n::Key::menuTogglePhantom, gestures.isOn(), [&gestures](bool on) {
        gestures.turn(on ? GestureCommand::on : GestureCommand::off);
    });
    auto& orb = m_runtime->orb();
    orb.onDoubleTap = [this] { openSettings(); };
    m_menuBar.offer(L10n::Key::menuShowOrb, [&orb] { orb.wake(); });
    m_menuBar.offer(L10n::Key::menuSleepOrb, [&orb] { orb.sleep(); });
    m_menuBar.offerSwitch(L10n::Key::menuCameraPreview, gestures.showsPicture(),
                          [&gestures](bool shows) { gestures.showPicture(shows); });
    m_menuBar.offerSwitch(L10n::Key::menuHandWindow, gestures.showsWindow(),
                          [&gestures](bool shows) { gestures.showWindow(shows); });
    auto& services = m_settings.services();
    services.onOrbChanged = [&orb] { orb.reload(); };
    services.replies = &m_runtime->replies();
    services.requests = &requests;
    services.gestures = gestures.controls();
    services.handReport = [&gestures] { return gestures.report(); };
    m_models.show();
    spawn(openVault(), "Opening the vault");
    return *m_runtime;
}

void OrvaneApp::setupClosed(bool isFinished) {
    m_models.show();
    if (!isFinished) return;
    // Needs the runtime, which closedByPerson starts before it calls onClosed. The setup window is
    // gone by then too, so tellKey no longer holds back.
    m_runtime->orb().greet();
    tellKey();
}

Task<> OrvaneApp::openVault() {
    QPointer app(this);
    // A copy, so that waiting on it does not depend on this object. The vault is followed only
    // once it is open and the history has loaded.
    auto history = m_hasHistory;
    co_await m_core.vault.open();
    co_await history;
    if (app) m_runtime->vault().follow();
}

void OrvaneApp::tellOfDamage() {
    if (const auto& aside = m_core.settings.damagedFile())
        m_client.tell(L10n::Key::settingsDamaged, {*aside});

    constexpr auto toldOf = "orvane.damage.toldOf";
    auto stored = m_core.settings.value(toldOf).value_or(JsonArray());
    auto told = stored.array() ? *stored.array() : JsonArray();
    QDir data(m_core.paths.dataRoot);
    JsonArray files;
    QStringList untold;
    // Only one character may follow the hyphen: a name ending in .damaged-1 is found, one ending
    // in .damaged-12 is not.
    for (const auto& name : data.entryList({"*.damaged", "*.damaged-?"}, QDir::Files)) {
        files.push_back(name);
        if (!std::ranges::count(told, files.back())) untold << data.filePath(name);
    }
    // Stores what is in the folder now, not everything ever told. With a.damaged told and
    // b.damaged new, only b.damaged is reported and both are stored. A name whose file has gone is
    // dropped, so a later file of that name is reported again.
    if (files != told) m_core.settings.set(toldOf, files);
    if (!untold.isEmpty()) m_client.tell(L10n::Key::dataDamaged, {untold.join(", ")});
}

// A message is due when the stored flag contradicts the key. With nothing stored the flag counts
// as false, so a missing key is told and an existing one is not; with true stored, a key that
// appears is told.
void OrvaneApp::followKey() {
    auto show = [this](const std::optional<QKeyCombination>& key) {
        if (m_isQuitting) return;
        m_menuBar.setChatKey(key);
        // Tells the person when the last message about the key is no longer true.
        if (key.has_value() == m_core.settings.boolean(toldOfNoKey).value_or(false)) tellKey();
    };
    const auto& key = m_runtime->chatKey();
    show(key.get());
    m_subscriptions.push_back(key.observe(show));
}

// Nobody would guess the key.
void OrvaneApp::tellKey() {
    // The setup tells the key when it ends.
    if (m_onboarding.isOpen() || !m_runtime || !m_core.hasModel()) return;
    const auto& key = m_runtime->chatKey().get();
    // Set only when the message is really shown. A call that returned early leaves the flag as it
    // was, so the change can still be told later.
    m_core.settings.set(toldOfNoKey, !key);
    auto text = key ? L10n::Key::shortcutHint : L10n::Key::noShortcut;
    auto language = m_core.kernel->languageMode().language();
    m_island.apply(IslandState::Tell{L10n::format(text, language, {KeyNames::of(key)})});
}

void OrvaneApp::followDesktop() {
    auto& appearance = m_core.computer.appearance;
    auto& theme = QmlModule::theme(m_engine);
    m_subscriptions.push_back(
        appearance.reducesMotion.observe([&theme](bool reduces) { theme.setReduceMotion(reduces); }));
    m_subscriptions.push_back(appearance.isDark.observe([&theme](bool dark) { theme.setDark(dark); }));
    auto& language = m_core.kernel->languageMode();
    auto setLanguage = [this](AppLanguage language) { QmlModule::setLanguage(m_engine, language); };
    m_subscriptions.push_back(language.observe(setLanguage));
    setLanguage(language.language());
}

void OrvaneApp::followProgram() {
    connect(&m_program, &QFileSystemWatcher::fileChanged, this, [this](const QString& program) {
        // The link in /proc names the program file this process was started from, and Linux marks
        // it as deleted once that file is replaced. It then differs from the watched path. The
        // file must also exist, so a mere removal raises no notice.
        bool isAnother = QFile::symLinkTarget("/proc/self/exe") != program;
        if (isAnother && QFileInfo::exists(program))
            m_island.apply(IslandState::Raise{IslandState::Notice::newVersion});
    });
}

bool OrvaneApp::openChat() {
    if (m_isQuitting) return false;
    // The setup goes first even if the runtime already runs, since its pages may have started it.
    if (m_onboarding.isOpen()) {
        showSetup();
    } else if (m_runtime) {
        m_runtime->controller().openChat();
    }
    return true;
}

// Installed on the application, so it sees events before their receivers do; returning true stops
// them there. It turns Qt's quit event into quit, opens the settings by their key in every window,
// and swallows repeats of a held Return so that one press does not confirm twice.
bool OrvaneApp::eventFilter(QObject* object, QEvent* event) {
    if (object == qGuiApp && event->type() == QEvent::Quit) {
        quit();
        return true;
    }
    bool isPress = event->type() == QEvent::KeyPress;
    // Only the window's own event counts, as the same key press may afterwards be passed on to
    // objects inside it.
    if (!object->isWindowType() || (!isPress && event->type() != QEvent::KeyRelease)) return false;
    auto* key = static_cast<QKeyEvent*>(event);
    if (isPress && key->keyCombination() == (Qt::CTRL | Qt::Key_Comma)) return openSettings();
    bool confirms = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    // Shift+Return begins a new line.
    if (!confirms || key->modifiers() & Qt::ShiftModifier) return false;
    // On a busy computer Qt reports the repeat of a held key as a new press, at the time of a release. Input methods and
    // screen readers pass keys on without a time.
    bool isRepeated = key->isAutoRepeat() || (key->timestamp() != 0 && key->timestamp() == m_returnReleased);
    // Remembers the time of releases only. After a release at 5000, a press also stamped 5000 is
    // swallowed as a repeat, while one at 5040 passes. Releases themselves are passed on.
    if (!isPress) m_returnReleased = key->timestamp();
    return isPress && isRepeated;
}

bool OrvaneApp::openSettings() {
    if (m_isQuitting) return false;
    m_settings.show();
    return true;
}

static Task<std::optional<QString>> askWhereToSave(QString file) {
    auto* dialog = new QFileDialog(nullptr, {}, file);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    Completion<std::optional<QString>> chosen;
    // The dialog emits finished for a cancelled choice as well, so the waiting coroutine goes on
    // in both cases. The files are read here, while the dialog still exists.
    QObject::connect(dialog, &QDialog::finished, dialog, [dialog, chosen](int result) {
        auto files = dialog->selectedFiles();
        bool isChosen = result == QDialog::Accepted && !files.isEmpty();
        chosen.finish(isChosen ? std::optional(files.front()) : std::nullopt);
    });
    // Keeps the dialog in front of the window that opened it.
    dialog->winId();
    dialog->windowHandle()->setTransientParent(QGuiApplication::focusWindow());
    dialog->open();
    co_return co_await outcome(chosen);
}

SettingsServices OrvaneApp::settingsServices() {
    return {.core = m_core,
            .client = m_client,
            .updates = &m_updates,
            .askWhereToSave =
                [this](const QString& name) {
                    const auto& folders = m_core.folders;
                    // The documents folder may be set but not exist; the home folder is then
                    // suggested instead.
                    bool hasDocuments = QFileInfo(folders.documents).isDir();
                    return askWhereToSave((hasDocuments ? folders.documents : folders.home) + "/" + name);
                },
            .onQuit = [this] { quit(); },
            .onReopen = [this] { return reopen(); },
            .onOpenSetup = [this] { showSetup(); },
            .onLoadModels = [this] { m_models.accept(); },
            .onAllowVault =
                [this] {
                    if (m_runtime) m_runtime->vault().allow();
                }};
}

bool OrvaneApp::reopen() {
    // The shell gets the program's path as $0 and this process's number as $1. It checks every 0.2
    // seconds whether the process still exists and then becomes the new program, so the two never
    // run at the same time.
    const QString script = R"(while kill -0 "$1" 2>/dev/null; do sleep 0.2; done; exec "$0")";
    bool isWaiting =
        QProcess::startDetached("/bin/sh", {"-c", script, QCoreApplication::applicationFilePath(),
                                            QString::number(QCoreApplication::applicationPid())});
    // If the shell could not be started, nothing would open Orvane again, so it keeps running and
    // the caller gets false.
    if (isWaiting) quit();
    return isWaiting;
}

void OrvaneApp::quit() {
    // Several paths lead here, and some can come again while the shutdown runs; only the first
    // call does the work.
    if (std::exchange(m_isQuitting, true)) return;
    OrvaneLog::app.info("[Nimbet] Shutdown requested");
    // Ends the process even if something hangs. A signal to terminate may already have set an earlier alarm.
    if (auto earlier = alarm(8)) alarm(std::min(earlier, 8u));
    m_onboarding.close();
    if (m_runtime) m_runtime->letGo();
    m_menuBar.hide();
    // From here on, changes of the key, the language or the badges no longer reach the menu or the
    // island.
    m_subscriptions.clear();
    for (auto* window : QGuiApplication::topLevelWindows()) window->hide();
    spawn(shutDown(), "Shutting down");
}

Task<> OrvaneApp::shutDown() {
    bool idle = co_await m_client.shutDown();
    // Must come before both ways out, because _exit runs no destructors or exit handlers that
    // could still write the settings.
    m_core.settings.flush();
    // `quit` would first ask the windows to close, and they refuse.
    if (idle) co_return QCoreApplication::exit();
    OrvaneLog::app.warning("[Nimbet] The model is still mid-step — leaving without exit handlers.");
    _exit(0);
}

} // namespace orvane
