// The actions that need no approval, and the log of everything that Orvane did.
#pragma once

#include "kernel/OrvaneKernel.h"
#include "ui/settings/Pane.h"

namespace orvane {

class SafetySettingsPane : public Pane {
public:
    struct LogState {
        enum class Kind { checking, checked, failed };
        Kind kind = Kind::checking;
        qint64 entries = 0;
        std::optional<quint64> brokenAt;
        // An older log, whose key was lost, has been changed since.
        bool earlierChanged = false;
        // The entries that wait for the key.
        qint64 held = 0;
        // Why it failed.
        QString message;
    };
    struct State {
        // Whether there is a tool that types into other apps.
        bool canType = true;
        bool typesWithoutAsking = false;
        bool hasDeveloperTools = false;
        bool confirmsDeveloperTools = false;
        // False if there is no log.
        bool hasLedger = true;
        SecretVault::StorageBackend vault = SecretVault::StorageBackend::keychain;
        bool movesVault = false;
        LogState log;
        bool isExporting = false;
        // The file that was exported, or why it was not.
        QString exported, exportError;
    };
    static Form draw(const State& now, AppLanguage language);

    struct Services {
        OrvaneKernel& kernel;
        Settings& settings;
        SecretVault& vault;
        Apps& apps;
        Clock& clock;
        // Asks where to save a file with this name. Returns nothing if the person cancels.
        std::function<Task<std::optional<QString>>(QString name)> askWhereToSave;
    };
    explicit SafetySettingsPane(Services services);
    Form form() const override;
    void act(const Act& act) override;

private:
    Task<> check(std::stop_token life);
    Task<> exportLog(std::stop_token life);
    Task<> moveVault(std::stop_token life);
    AppLanguage language() const { return m_services.kernel.languageMode().language(); }

    const Services m_services;
    // The settings and the vault are read anew for each form.
    State m_now;
};

} // namespace orvane
