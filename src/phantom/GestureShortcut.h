// The key that turns hand gestures on and off: one of a few, under the name by which the settings keep it.
#pragma once

#include "base/Settings.h"

#include <QKeyCombination>

namespace orvane {

struct GestureShortcut {
    static constexpr auto setting = "orvane.phantom.shortcut", none = "none";

    const char* name;
    QKeyCombination key;

    // The first stands where nothing is stored.
    static const std::array<GestureShortcut, 4> all;
    // What the person wishes for: one of these names, or `none`.
    static QString stored(const Settings& settings);
};

} // namespace orvane
