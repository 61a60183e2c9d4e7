#include "app/OrvaneApp.h"

#include "foundation/Announcements.h"
#include "foundation/L10n.h"
#include "foundation/LocalTime.h"
#include "foundation/OrvaneLog.h"
#include "platform/Accessibility.h"
#include "platform/Appearance.h"
#include "platform/Clipboard.h"
#include "platform/HotKeys.h"
#include "platform/Power.h"
#include "ui/QmlModule.h"
#include "ui/theme/OrvaneTheme.h"

#include <QGuiApplication>

#include <unistd.h>

namespace orvane {

static QQmlEngine& withViews(QQmlEngine& engine) {
    QmlModule::add(engine);
    return engine;
}

// How it went, the vault tells by itself.
static Task<> keepSecretsInFile(SecretVault& vault) { co_await vault.useLocalFileVaultFallback(); }

OrvaneApp::OrvaneApp(OrvaneCore& core)
    : m_core(core),
      m_kernel(*core.kernel),
      m_client(m_kernel, core.clock, core.settings, core.notifications),
      m_island(core.clock, m_kernel.languageMode().language()),
      m_chat(core.clock, m_island),
      m_controller(m_island, m_chat,
                   {.engine = withViews(m_engine),
                    .displays = core.computer.displays,
                    .apps = core.computer.apps,
                    .focus = core.focus,
                    .notifications = core.notifications,
                    .language = m_kernel.languageMode(),
                    .airGap = m_kernel.airGap(),
                    .models = &core.models}),
      m_menuBar(m_kernel.languageMode(),
                {.onOpenChat = [this] { m_controller.toggleChat(); },
                 .isSealed = [this] { return m_kernel.airGap().isSealed(); },
                 .onToggleSealed =
                     [this] {
                         auto& airGap = m_kernel.airGap();
                         airGap.set(airGap.isSealed() ? AirGap::Mode::open : AirGap::Mode::sealed);
                     },
                 .onQuit = [this] { quit(); }}) {
    followDesktop();
    connectKernel();
    connectIsland();
    connectChat();
    grabChatKey();

    auto hears = [this](const char* name, std::function<void(const JsonObject&)> act) {
        m_subscriptions.push_back(m_core.notifications.observe(name, std::move(act)));
    };
    hears(Announcement::orvaneOpenChat, [this](auto&) { m_controller.toggleChat(); });
    hears(Announcement::orvaneStopped, [this](auto&) { m_island.apply(IslandState::Stop{}); });
    hears(Announcement::orvaneShutdown, [this](auto&) { quit(); });
    for (auto* sleep : {Announcement::orvaneSleep, Announcement::orvaneSleepImmediate})
        hears(sleep, [this](auto&) { m_controller.closeChat(); });
    hears(Announcement::orvaneWake, [this](auto&) { m_controller.openChat(); });
    hears(Announcement::orvaneAllowVault,
          [this](auto&) { spawn(askForKeychain(), "Asking for the keychain"); });
    hears(Announcement::orvaneUseLocalVault,
          [this](auto&) { spawn(keepSecretsInFile(m_core.vault), "Moving the secrets"); });
    hears(Announcement::orvaneLoadModel, [this](auto&) { spawn(loadModel(), "Loading the model"); });
    hears(Announcement::orvaneNeedsPermission, [this](const JsonObject& details) {
        if (auto notice = islandNotice(details["notice"].stringValue().value_or(""))) {
            m_island.apply(IslandState::Raise{*notice});
        }
    });

    m_subscriptions.push_back(
        core.vault.observe([this](const SecretVault::Status& status) { showVault(status); }));
    offerModel();
    spawn(start(), "Starting");
}

// What there is to tell stands below the conversation in which the person left off.
Task<> OrvaneApp::start() {
    // Both at once: a keychain can take its time.
    auto openingVault = m_core.vault.open();
    co_await m_client.loadThreadHistory();
    beginJobs();
    m_alarms.begin();
    auto vault = co_await openingVault;
    if (vault == SecretVault::State::open) tellWhereSecretsAre();
}

void OrvaneApp::beginJobs() {
    auto& jobs = m_kernel.jobs();
    m_subscriptions.push_back(jobs.missed.connect([this](const JobQueue::Job& job) {
        auto language = m_kernel.languageMode().language();
        auto when = LocalTime::spoken(job.at, m_core.clock.localNow(), language);
        auto text = L10n::format(L10n::Key::jobMissed, language, {when, job.request});
        m_client.say(text);
        m_island.apply(IslandState::Event{AgentEvent::Answer{text}});
    }));
    m_subscriptions.push_back(m_core.computer.power.woke.connect([&jobs] { jobs.tick(); }));
    jobs.begin([this](const JobQueue::Job& job) {
        if (m_kernel.isBusy() || !m_core.hasModel()) return false;
        m_client.send(job.request, RequestChannel::scheduled);
        return true;
    });
}

// Once, on a desktop without a keyring; and when there is one again.
void OrvaneApp::tellWhereSecretsAre() {
    constexpr auto toldOfFile = "orvane.vault.toldOfLocalFile";
    bool inFile = m_core.vault.status().backend == SecretVault::StorageBackend::localFileVault;
    if (inFile == m_core.settings.boolean(toldOfFile).value_or(false)) return;
    m_core.settings.set(toldOfFile, inFile);
    auto language = m_kernel.languageMode().language();
    m_client.say(
        L10n::text(L10n::Key::stVaultBackend, language) + ": "
        + L10n::text(inFile ? L10n::Key::stVaultLocalDegraded : L10n::Key::stVaultKeychain, language));
}

void OrvaneApp::followDesktop() {
    auto& appearance = m_core.computer.appearance;
    auto& theme = QmlModule::theme(m_engine);
    m_subscriptions.push_back(
        appearance.reducesMotion.observe([&theme](bool reduces) { theme.setReduceMotion(reduces); }));
    m_subscriptions.push_back(appearance.isDark.observe([&theme](bool dark) { theme.setDark(dark); }));
}

void OrvaneApp::connectKernel() {
    m_subscriptions.push_back(m_kernel.state().observe([this](const OrvaneKernel::State& state) {
        bool idle = state == OrvaneKernel::State::idle;
        if (state == OrvaneKernel::State::working) m_island.apply(IslandState::Start{});
        // A request that ended without a word leaves no card behind.
        if (idle && m_island.state().isBusy()) m_island.apply(IslandState::Stop{});
    }));
}

static Task<bool> answered(bool value) { co_return value; }

void OrvaneApp::connectIsland() {
    auto& router = m_kernel.approvalRouter();
    m_island.onApprove = [&router](QUuid id) { return answered(router.approveFromNotch(id)); };
    m_island.onDeny = [&router](QUuid id) { router.denyFromNotch(id); };
    m_island.onCopy = [this](const QString& text) { m_core.computer.clipboard.setText(text); };
    m_island.onOpenLink = [this](const QUrl& url) {
        spawn(m_core.computer.apps.open(url), "Opening a link");
    };
    m_island.onOpenChat = [this] { m_controller.openChat(); };
    m_island.onStop = [this] { m_client.stopAll(); };
    m_island.onAnswerYes = [this] {
        m_client.send(L10n::text(L10n::Key::uiYes, m_kernel.languageMode().language()),
                      RequestChannel::typed);
    };
    m_island.onNotice = [this](IslandState::Notice notice) { act(notice); };
    // Before Orvane takes the screen from a person who uses it.
    auto& arbitrator = m_core.screen.arbitrator;
    m_island.onFocusDecision = [&arbitrator](bool allow) {
        allow ? arbitrator.allowPending() : arbitrator.denyPending();
    };
    m_subscriptions.push_back(arbitrator.pendingRequest().observe([this](const auto& request) {
        m_island.setPendingFocusRequest(request ? std::optional(IslandModel::FocusRequest{
                                            request->id, request->targetAppName, request->reason})
                                                : std::nullopt);
    }));
    m_core.computer.accessibility.switchOn();
    // The person comes back, perhaps from allowing it.
    QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, &m_controller,
                     [this](Qt::ApplicationState state) {
                         if (state == Qt::ApplicationActive) clearGrantedNotices();
                     });
    m_island.onExplain = [this](AppLanguage language) -> std::optional<QString> {
        auto record = m_core.trace.last();
        return record ? std::optional(record->summary(language)) : std::nullopt;
    };
}

void OrvaneApp::connectChat() {
    m_chat.onSend = [this](const QString& text) { return send(text, RequestChannel::typed); };
    m_chat.onStopAll = [this] { m_client.stopAll(); };
    m_chat.onStartNewChat = [this] { m_client.startNewChat(); };
    m_chat.onSelectThread = [this](const QString& thread) { m_client.selectThread(thread); };
    m_chat.onDeleteThread = [this](const QString& thread) { m_client.deleteThread(thread); };
    m_chat.onClearAllThreads = [this] { m_client.clearAllThreads(); };
    m_chat.onSetMuted = [this](bool muted) { m_client.isMuted.set(muted); };

    auto& conversations = m_kernel.conversations();
    auto showThreads = [this, &conversations] {
        auto active = conversations.activeThread().get();
        m_chat.setThreads(conversations.recent().get(),
                          active.isEmpty() ? std::nullopt : std::optional(active));
    };
    auto watch = [this](Subscription subscription) { m_subscriptions.push_back(std::move(subscription)); };
    watch(conversations.recent().observe([showThreads](auto&) { showThreads(); }));
    watch(conversations.activeThread().observe([showThreads](auto&) { showThreads(); }));
    watch(m_client.messages.observe([this](auto& messages) { m_chat.setMessages(messages); }));
    watch(m_client.isThinking.observe([this](bool thinking) { m_chat.setThinking(thinking); }));
    watch(m_client.pendingApproval.observe([this](auto& waiting) { m_chat.setPendingApproval(waiting); }));
    watch(m_client.isMuted.observe([this](bool muted) { m_chat.setMuted(muted); }));
    m_chat.setMuted(m_client.isMuted.get());
}

// Alt+Space where it is free.
void OrvaneApp::grabChatKey() {
    auto& keys = m_core.computer.hotKeys;
    for (QKeyCombination key : {QKeyCombination(Qt::AltModifier, Qt::Key_Space),
                                QKeyCombination(Qt::ControlModifier | Qt::AltModifier, Qt::Key_Space)}) {
        m_chatKey = keys.grab(key, [this] { m_controller.toggleChat(); });
        if (m_chatKey) break;
    }
    OrvaneLog::app.info(m_chatKey ? "[Island] Chat shortcut registered"
                                  : "[Island] Chat shortcut unavailable (⌥Space and ⌃⌥Space are taken)");
}

void OrvaneApp::act(IslandState::Notice notice) {
    if (notice == IslandState::Notice::languageModel) {
        spawn(loadModel(), "Loading the model");
    } else if (notice == IslandState::Notice::keychain) {
        spawn(askForKeychain(), "Asking for the keychain");
    } else if (auto wanted = permission(notice)) {
        spawn(askForPermission(*wanted), "Asking for a permission");
    }
}

void OrvaneApp::clearGrantedNotices() {
    for (auto shown : std::vector(m_island.state().notices)) {
        auto wanted = permission(shown);
        if (wanted && m_core.computer.permissions.status(*wanted) == Permissions::Status::granted)
            m_island.apply(IslandState::Clear{shown});
    }
}

// The desktop's settings may open for it: the notice goes as soon as the person has allowed it there.
Task<> OrvaneApp::askForPermission(SystemPermission permission) {
    auto& permissions = m_core.computer.permissions;
    auto status = co_await permissions.request(permission);
    for (int second = 0; second < 120 && status != Permissions::Status::granted; ++second) {
        co_await m_core.clock.sleep(1s);
        status = permissions.status(permission);
    }
    if (status == Permissions::Status::granted) m_island.apply(IslandState::Clear{*notice(permission)});
}

Task<> OrvaneApp::askForKeychain() {
    auto state = co_await m_core.vault.openAskingPerson();
    if (state != SecretVault::State::open)
        m_island.show(L10n::text(L10n::Key::stepFailed, m_kernel.languageMode().language()));
}

static Task<> signHeldEntries(AuditLedger& ledger) { co_await ledger.signHeldEntries(); }

void OrvaneApp::showVault(const SecretVault::Status& status) {
    if (status.state == SecretVault::State::failed) {
        OrvaneLog::app.warning("[Vault] Secrets unavailable this session: " + status.failure);
    }
    if (status.state == SecretVault::State::needsPermission || status.state == SecretVault::State::failed) {
        m_island.apply(IslandState::Raise{IslandState::Notice::keychain});
    } else if (status.state == SecretVault::State::open) {
        m_island.apply(IslandState::Clear{IslandState::Notice::keychain});
        if (auto* ledger = m_kernel.ledger()) spawn(signHeldEntries(*ledger), "Ledger");
    }
}

bool OrvaneApp::send(const QString& text, RequestChannel channel) {
    // "Speak Vietnamese" needs none.
    if (m_core.hasModel() || LifecycleCommand::match(text)) return m_client.send(text, channel);
    // What was typed stays in the field; the offer, or how far the download is, comes into view.
    offerModel();
    m_controller.closeChat();
    return false;
}

void OrvaneApp::offerModel() {
    if (m_core.hasModel() || m_core.models.state().isOperationActive) return;
    // Where memory ran short it is a smaller one by now.
    m_core.models.refreshSelection();
    m_island.apply(IslandState::Raise{IslandState::Notice::languageModel});
}

Task<> OrvaneApp::loadModel() {
    auto& models = m_core.models;
    if (models.state().isOperationActive) co_return;
    m_island.apply(IslandState::Clear{IslandState::Notice::languageModel});
    {
        auto setup = models.beginSetupOperation(L10n::Key::stDownloadingModel);
        co_await m_core.provider.warmUp();
        m_kernel.scheduleUnload();
        auto english = models.displayError(AppLanguage::en),
             vietnamese = models.displayError(AppLanguage::vi);
        m_island.modelFailure = nullptr;
        if (english && vietnamese) {
            m_island.modelFailure = [en = *english, vi = *vietnamese](AppLanguage language) {
                return language == AppLanguage::vi ? vi : en;
            };
        }
        // A failed download is told where it can be tried again: in the offer.
        if (m_island.modelFailure && m_core.hasModel()) {
            auto failure = m_island.modelFailure(m_kernel.languageMode().language());
            m_island.apply(IslandState::Event{AgentEvent::Failed{failure}});
        }
    }
    offerModel();
}

void OrvaneApp::quit() {
    if (std::exchange(m_isQuitting, true)) return;
    OrvaneLog::app.info("[Nimbet] Shutdown requested");
    m_chatKey.end();
    m_menuBar.hide();
    if (auto* window = m_controller.window()) window->hide();
    spawn(shutDown(), "Shutting down");
}

Task<> OrvaneApp::shutDown() {
    bool idle = co_await m_client.shutDown();
    m_core.settings.flush();
    if (idle) co_return QCoreApplication::quit();
    OrvaneLog::app.warning("[Nimbet] The model is still mid-step — leaving without exit handlers.");
    _exit(0);
}

} // namespace orvane
