// What Orvane is allowed to do, and what it still lacks for that.
#pragma once

#include "ui/settings/Pane.h"
#include "ui/settings/SettingsServices.h"

namespace orvane {

// The row of one permission, here and in the setup: allowed, to be allowed by its button, or what is missing for it.
Form::Row permissionRow(SystemPermission permission, Permissions::Status status, const Words& words);
// The permission of a row that was pressed.
std::optional<SystemPermission> permission(const Act& act);

class PermissionsSettingsPane : public Pane {
public:
    struct State {
        std::map<SystemPermission, Permissions::Status> permissions;
        SecretVault::Status vault;
    };
    static Form draw(const State& now, AppLanguage language);

    explicit PermissionsSettingsPane(SettingsServices services);
    Form form() const override;
    void act(const Act& act) override;

private:
    void lookAgain();

    OrvaneCore& m_core;
    Subscription m_timer;
};

} // namespace orvane
