// The pages of the setup in their telling states.
#pragma once

#include "ui/settings/Form.h"

#include <QVariantMap>

namespace orvane {

struct SetupScene {
    const char* name;
    // What the view asks of the model, but for the form.
    QVariantMap setup;
    Form form = {};
};

std::vector<SetupScene> setupScenes(AppLanguage language);

} // namespace orvane
