// The permissions that Orvane has, and those that it still lacks.
#pragma once

#include "platform/BrowserTabs.h"
#include "ui/settings/Pane.h"
#include "ui/settings/WorkingPermissions.h"

namespace orvane {

// The row of one permission, for the settings and the setup: granted, with a button to allow it, or with what is missing.
Form::Row permissionRow(SystemPermission permission, Permissions::Status status, const Words& words);
// The permission of a row that was pressed.
std::optional<SystemPermission> permission(const Act& act);

class PermissionsSettingsPane : public Pane {
public:
    struct State {
        WorkingPermissions::Statuses permissions;
        // The person's browser; empty if its tabs can never be seen.
        QString browser;
        BrowserTabs::Access tabs = BrowserTabs::Access::notDetermined;
        SecretVault::Status vault;
    };
    static Form draw(const State& now, AppLanguage language);

    struct Services {
        Platform computer;
        Clock& clock;
        SecretVault& vault;
        const LanguageMode& language;
        // Null until the person can talk with Orvane.
        const SpokenRequests* requests = nullptr;
        // The person allows the vault to use the keychain.
        std::function<void()> onAllowVault = {};
    };
    explicit PermissionsSettingsPane(Services services);
    Form form() const override;
    void act(const Act& act) override;

private:
    void lookAgain();
    void findBrowser();
    Task<> await(Task<BrowserTabs::Access> answer, std::stop_token life);

    const Services m_services;
    WorkingPermissions m_permissions;
    std::optional<App> m_browser;
    BrowserTabs::Access m_tabs = BrowserTabs::Access::notDetermined;
    Subscription m_timer;
};

} // namespace orvane
