// The pages of the setup in their important states.
#pragma once

#include "ui/settings/Form.h"

#include <QVariantMap>

namespace orvane {

struct SetupScene {
    const char* name;
    // The properties that the view needs of the model, except the form.
    QVariantMap setup;
    Form form = {};
};

std::vector<SetupScene> setupScenes(AppLanguage language);

} // namespace orvane
