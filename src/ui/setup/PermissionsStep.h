// The permissions: the two that Orvane cannot do without, and the others folded away.
#pragma once

#include "ui/settings/Pane.h"
#include "ui/settings/WorkingPermissions.h"

namespace orvane {

class PermissionsStep : public Pane {
public:
    struct State {
        WorkingPermissions::Statuses permissions;
        bool showsOptional = false;
    };
    static Form draw(const State& now, AppLanguage language);

    PermissionsStep(WorkingPermissions& permissions, const LanguageMode& language);
    Form form() const override;
    void act(const Act& act) override;

private:
    WorkingPermissions& m_permissions;
    const LanguageMode& m_language;
    bool m_showsOptional = false;
};

} // namespace orvane
