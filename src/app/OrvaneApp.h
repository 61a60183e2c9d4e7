// The running application, from its launch to an orderly end: the tray icon, scheduled requests, and the runtime with its
// windows, which may start later. Main thread.
#pragma once

#include "app/AlarmBell.h"
#include "app/DialogTexts.h"
#include "app/MenuBarExtraController.h"
#include "app/ModelOffer.h"
#include "app/OnboardingCoordinator.h"
#include "app/OrvaneRuntime.h"
#include "app/ScheduledJobs.h"
#include "screen/BadgeWatch.h"
#include "shell/KernelClient.h"
#include "shell/KernelEventBridge.h"
#include "shell/OrvaneCore.h"
#include "ui/settings/SettingsWindow.h"

#include <QCoreApplication>
#include <QFileSystemWatcher>
#include <QQmlEngine>

namespace orvane {

class OrvaneApp : public QObject {
public:
    explicit OrvaneApp(OrvaneCore& core);

    // Opens the chat, or brings an unfinished setup to the front. False while Orvane is quitting.
    bool openChat();
    // The same for the settings.
    bool openSettings();
    // Null until the runtime has started.
    OrvaneRuntime* runtime() { return m_runtime ? &*m_runtime : nullptr; }
    // Ends the application once nothing runs any more, at the latest after a few seconds.
    void quit();

private:
    // Starts everything that does not depend on the setup.
    Task<> begin();
    // Starts the island, the chat and the keys. Only the first call does anything.
    OrvaneRuntime& startRuntime();
    Task<> openVault();
    void setupClosed(bool isFinished);
    void showSetup() { m_onboarding.show(runtime()); }
    void followDesktop();
    // A newer Orvane may be installed while this one runs.
    void followProgram();
    // Tells the person once of each damaged file that was set aside.
    void tellOfDamage();
    // The key that opens the chat from anywhere.
    void followKey();
    void tellKey();
    // Opens the settings on Ctrl+comma, and drops repeats of a held Return, which could answer the next question. Also
    // catches the end of the session: Qt would close the windows one by one, which answers their questions.
    bool eventFilter(QObject* object, QEvent* event) override;
    SettingsServices settingsServices();
    // Quits and starts again. False if the new start could not be prepared; Orvane then keeps running.
    bool reopen();
    Task<> shutDown();

    OrvaneCore& m_core;
    KernelClient m_client;
    DialogTexts m_dialogTexts{m_core.kernel->languageMode()};
    QQmlEngine m_engine;
    IslandModel m_island;
    KernelEventBridge m_events;
    ModelOffer m_models;
    ScheduledJobs m_jobs;
    AlarmBell m_alarms{m_core, m_engine};
    BadgeWatch m_badges{m_core.computer.badges, m_core.settings};
    std::optional<OrvaneRuntime> m_runtime;
    UpdateChecker m_updates;
    SettingsWindow m_settings{m_engine, settingsServices()};
    OnboardingCoordinator m_onboarding{{.core = m_core,
                                        .engine = m_engine,
                                        .island = m_island,
                                        .models = m_models,
                                        .startRuntime = [this]() -> OrvaneRuntime& { return startRuntime(); },
                                        .onClosed = [this](bool isFinished) { setupClosed(isFinished); }}};
    MenuBarExtraController m_menuBar;
    QFileSystemWatcher m_program{{QCoreApplication::applicationFilePath()}};
    std::vector<Subscription> m_subscriptions;
    // Finished once the last conversation is loaded, so that news appears below it.
    Completion<> m_hasHistory;
    quint64 m_returnReleased = 0;
    bool m_isQuitting = false;
};

} // namespace orvane
