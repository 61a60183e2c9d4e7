// The tabs of the person's browsers, as lines for the model:
//
//     Chromium tabs:
//     - [ACTIVE] w1#2 news.example "Today"
#pragma once

#include "platform/BrowserTabs.h"

namespace orvane {

struct TabInventory {
    QString browser;
    // The person works in it.
    bool isFrontmost = false;
    std::vector<BrowserTab> tabs;

    // Visible tabs come first. At most `mostTabs` of all browsers together.
    static std::vector<QString> lines(const std::vector<TabInventory>& browsers, size_t mostTabs = 15);
};

} // namespace orvane
