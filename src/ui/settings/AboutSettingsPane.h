// What is installed here, newer versions of it, reports for those who help, and the way back to the beginning.
#pragma once

#include "ui/settings/Pane.h"
#include "ui/settings/SettingsServices.h"

namespace orvane {

class AboutSettingsPane : public Pane {
public:
    struct State {
        QString version;
        // Its processor and memory.
        QString computer;
        // Whether this Orvane can look for updates at all.
        bool hasUpdates = true;
        bool isChecking = false, isDownloading = false;
        std::optional<UpdateChecker::CheckResult> update;
        // Where its package lies by now.
        QString package;
        bool hasSetup = true;
        // A report is being written.
        bool isExporting = false;
        QString exported, exportError;
        bool resetsModels = false;
        bool confirmsReset = false;
        // From then on until the end.
        bool isResetting = false;
        // After a reset: what is still there.
        std::vector<QString> notErased;
    };
    static Form draw(const State& now, AppLanguage language);

    explicit AboutSettingsPane(SettingsServices services);
    Form form() const override;
    void act(const Act& act) override;

private:
    Task<> checkUpdates(std::stop_token life);
    Task<> downloadUpdate(std::stop_token life);
    Task<> exportDiagnostics(std::stop_token life);
    Task<> exportProblemReport(std::stop_token life);
    // Without a file none was wanted.
    void endExport(const QString& file, const QString& failure);
    QString gestureShortcut() const;
    Task<> reset(std::stop_token life);
    AppLanguage language() const { return m_core.kernel->languageMode().language(); }

    SettingsServices m_services;
    OrvaneCore& m_core;
    State m_now;
};

} // namespace orvane
