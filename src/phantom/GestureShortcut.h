// The key that turns hand gestures on and off: one of a few, each with its name in the settings.
#pragma once

#include "base/Settings.h"

#include <QKeyCombination>

namespace orvane {

struct GestureShortcut {
    static constexpr auto setting = "orvane.phantom.shortcut", none = "none";

    const char* name;
    QKeyCombination key;

    // The first one is the default.
    static const std::array<GestureShortcut, 4> all;
    // The person's choice: one of these names, or `none`.
    static QString stored(const Settings& settings);
};

} // namespace orvane
