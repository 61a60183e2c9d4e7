/*
 * Offers four shortcuts and reads the stored choice by name: "none" is kept, while a missing name
 * or one that is not in the list becomes the first, "⌥⇧P".
 */
#include "phantom/GestureShortcut.h"

#include <algorithm>

namespace orvane {

const std::array<GestureShortcut, 4> GestureShortcut::all{{
    {"⌥⇧P", Qt::ALT | Qt::SHIFT | Qt::Key_P},
    {"⌃⌥P", Qt::CTRL | Qt::ALT | Qt::Key_P},
    {"⌃⌥G", Qt::CTRL | Qt::ALT | Qt::Key_G},
    {"⌥⇧G", Qt::ALT | Qt::SHIFT | Qt::Key_G},
}};

QString GestureShortcut::stored(const Settings& settings) {
    auto name = settings.text(setting).value_or("");
    bool isKnown = name == none || std::ranges::any_of(all, [&](auto& one) { return name == one.name; });
    return isKnown ? name : all.front().name;
}

} // namespace orvane
