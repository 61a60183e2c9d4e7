// The running application, from its launch to an orderly end: the icon beside the clock, what is scheduled, and the
// runtime with its windows, which may start later. Main thread.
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

    // Somebody started Orvane again: before the setup has ended, that comes to the front. False while it is quitting.
    bool openChat();
    // The same for its settings.
    bool openSettings();
    // What the person works with, once they have been through the setup.
    OrvaneRuntime* runtime() { return m_runtime ? &*m_runtime : nullptr; }
    // Ends the application once nothing runs any more, at the latest after a few seconds.
    void quit();

private:
    // What works whether or not the person has been through the setup.
    Task<> begin();
    // Island, chat and keys. Only the first call does anything.
    OrvaneRuntime& startRuntime();
    Task<> openVault();
    void setupClosed(bool isFinished);
    void showSetup() { m_onboarding.show(runtime()); }
    void followDesktop();
    // A newer Orvane may be installed while this one runs.
    void followProgram();
    // Once for each file that was set aside, now or since the last start.
    void tellOfDamage();
    // How the chat opens from anywhere.
    void followKey();
    void tellKey();
    // In any window of ours: Ctrl+comma, and a Return that is held down, which confirms once. What comes next may be another
    // question. And the end of the session, for which Qt would close the windows one by one: that answers what they ask.
    bool eventFilter(QObject* object, QEvent* event) override;
    SettingsServices settingsServices();
    // Quits, and starts again once this process has ended. False: nobody could be asked to start it.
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
    // The conversation in which the person left off is there. What there is to tell stands below it.
    Completion<> m_hasHistory;
    quint64 m_returnReleased = 0;
    bool m_isQuitting = false;
};

} // namespace orvane
