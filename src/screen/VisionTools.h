// Looks at a picture of the window, for all that its elements do not tell: charts, photos, canvases, scanned pages.
#pragma once

#include "base/NotificationCenter.h"
#include "inference/InferenceProvider.h"
#include "models/ModelCatalogue.h"
#include "screen/ScreenSession.h"
#include "tools/Tool.h"

namespace orvane::VisionTools {

struct Services {
    Platform computer;
    const ScreenSession& screen;
    InferenceProvider& provider;
    const ModelCatalogue& catalogue;
    NotificationCenter& notifications;
};

// "look_closely": answers a question about the picture of the working window.
Tool lookClosely(Services services);

// The working window as PNG, its longest side 1600 pixels at most; nothing if no picture can be taken.
Task<std::optional<QByteArray>> workingWindow(Platform computer, const ScreenSession& screen,
                                              RequestScope scope);

} // namespace orvane::VisionTools
