// The panes of the settings in their important states.
#pragma once

#include "ui/settings/Form.h"
#include "ui/settings/SettingsPane.h"

namespace orvane {

struct SettingsScene {
    const char* name;
    SettingsPane pane;
    Form form;
};

std::vector<SettingsScene> settingsScenes(AppLanguage language);

} // namespace orvane
