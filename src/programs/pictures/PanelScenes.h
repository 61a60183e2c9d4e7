// The windows in which the person decides, in every state that matters.
#pragma once

#include "base/Clock.h"
#include "foundation/AppLanguage.h"

#include <QObject>

#include <functional>
#include <memory>
#include <vector>

namespace orvane {

struct PanelScene {
    const char* name;
    // The view in the QML module, and the name of its property for the model.
    const char* view;
    const char* property;
    std::function<std::unique_ptr<QObject>(ManualClock&, AppLanguage)> model;
};

std::vector<PanelScene> panelScenes();

} // namespace orvane
