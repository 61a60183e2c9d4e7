// The installed version, newer ones, reports for those who help, and the reset.
#pragma once

#include "foundation/LanguageMode.h"
#include "platform/Platform.h"
#include "ui/settings/Pane.h"
#include "ui/settings/Reports.h"
#include "updates/UpdateChecker.h"

namespace orvane {

class AboutSettingsPane : public Pane {
public:
    struct State {
        QString version;
        // The processor and the memory.
        QString computer;
        // Whether this Orvane can look for updates at all.
        bool hasUpdates = true;
        bool isChecking = false, isDownloading = false;
        std::optional<UpdateChecker::CheckResult> update;
        // The path of the downloaded package.
        QString package;
        bool hasSetup = true;
        // A report is being written.
        bool isExporting = false;
        QString exported, exportError;
        bool resetsModels = false;
        bool confirmsReset = false;
        // Stays true until Orvane quits.
        bool isResetting = false;
        // After a reset: what is still there.
        std::vector<QString> notErased;
    };
    static Form draw(const State& now, AppLanguage language);

    using Report = std::function<Task<Reports::Saved>()>;
    struct Services {
        Platform computer;
        const LanguageMode& language;
        UpdateChecker* updates;
        Report saveDiagnostics, saveProblemReport;
        // Erases everything, and returns the names of what is still there.
        std::function<Task<std::vector<QString>>(bool alsoModels)> reset;
        std::function<void()> onOpenSetup, onQuit;
    };
    explicit AboutSettingsPane(Services services);
    Form form() const override;
    void act(const Act& act) override;

private:
    Task<> checkUpdates(std::stop_token life);
    Task<> downloadUpdate(std::stop_token life);
    Task<> save(Report report, std::stop_token life);
    Task<> reset(std::stop_token life);
    AppLanguage language() const { return m_services.language.language(); }

    const Services m_services;
    State m_now;
};

} // namespace orvane
