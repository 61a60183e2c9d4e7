/*
 * Sorts the permission statuses into a required and an optional section, drawn from the state
 * given. An action asks for the permission it names or unfolds the optional rows; nothing is kept
 * here but that one flag, as the statuses belong to WorkingPermissions.
 */
#include "ui/setup/PermissionsStep.h"

#include "ui/settings/PermissionsSettingsPane.h"

namespace orvane {

using Key = L10n::Key;

Form PermissionsStep::draw(const State& now, AppLanguage language) {
    const Words words{language};
    Form::Section required,
        optional{.rows = {words.row(Key::suPermissionsOptional, Form::Disclosure{now.showsOptional})}};
    for (auto [permission, status] : now.permissions) {
        if (isRequired(permission)) {
            required.rows.push_back(permissionRow(permission, status, words));
        } else if (now.showsOptional) {
            // While the section is folded, these permissions get no row, and only the disclosure
            // row stays to open it again.
            optional.rows.push_back(permissionRow(permission, status, words));
        }
    }
    optional.footer = words(Key::suPermissionsNote);
    return {.sections = {required, optional}};
}

PermissionsStep::PermissionsStep(WorkingPermissions& permissions, const LanguageMode& language)
    : m_permissions(permissions), m_language(language) {
    follow(permissions.statuses());
}

Form PermissionsStep::form() const {
    return draw({m_permissions.statuses().get(), m_showsOptional}, m_language.language());
}

void PermissionsStep::act(const Act& act) {
    if (auto wanted = permission(act)) m_permissions.ask(*wanted);
    if (act.key == Key::suPermissionsOptional) m_showsOptional = act.on();
}

} // namespace orvane
