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
    // Of the QML module, and the name by which it wants its model.
    const char* view;
    const char* property;
    std::function<std::unique_ptr<QObject>(ManualClock&, AppLanguage)> model;
};

std::vector<PanelScene> panelScenes();

} // namespace orvane
