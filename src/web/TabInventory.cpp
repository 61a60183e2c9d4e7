#include "web/TabInventory.h"

#include "base/Text.h"
#include "web/TabChoice.h"

#include <algorithm>
#include <tuple>

namespace orvane {

static QString lineOf(const BrowserTab& tab, bool isFrontmost) {
    QString mark = !tab.isCurrent ? "[BG]" : isFrontmost && tab.windowOrder == 1 ? "[ACTIVE]" : "[SHOWN]";
    if (TabChoice::isBusyInteractiveTab(tab)) mark += "[BUSY]";
    auto place = !tab.host().isEmpty() ? tab.host() : !tab.url.isEmpty() ? Text::first(tab.url, 50) : "empty";
    auto line = "- " + mark + " w" + QString::number(tab.windowOrder) + "#" + QString::number(tab.index) + " "
                + place;
    auto title = tab.title.trimmed();
    if (Text::isLongerThan(title, 48)) title = Text::first(title, 48) + "…";
    return title.isEmpty() ? line : line + " \"" + title + "\"";
}

std::vector<QString> TabInventory::lines(const std::vector<TabInventory>& browsers, size_t mostTabs) {
    std::vector<QString> lines;
    size_t shown = 0;
    for (const auto& browser : browsers) {
        auto tabs = browser.tabs;
        std::ranges::stable_sort(tabs, {}, [&](const BrowserTab& tab) {
            bool isInFront = browser.isFrontmost && tab.isCurrent && tab.windowOrder == 1;
            return std::tuple(!isInFront, !tab.isCurrent, tab.windowOrder, tab.index);
        });
        tabs.resize(std::min(tabs.size(), mostTabs - shown));
        if (tabs.empty()) continue;
        shown += tabs.size();
        lines.push_back(browser.browser + " tabs:");
        for (const auto& tab : tabs) lines.push_back(lineOf(tab, browser.isFrontmost));
    }
    return lines;
}

} // namespace orvane
