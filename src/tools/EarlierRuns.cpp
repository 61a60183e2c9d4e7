#include "tools/EarlierRuns.h"

#include "base/Text.h"

#include <ranges>

namespace orvane {

void EarlierRuns::add(std::vector<ToolRun> runs) {
    constexpr size_t mostRequests = 30;
    if (runs.empty()) return;
    requests.push_back(std::move(runs));
    if (requests.size() <= mostRequests) return;
    requests.erase(requests.begin());
    isWhole = false;
}

const ToolRun* EarlierRuns::latest(const QString& tool) const {
    for (const auto& runs : requests | std::views::reverse) {
        for (const auto& run : runs | std::views::reverse) {
            if (run.call.name == tool && run.result.succeeded()) return &run;
        }
    }
    return nullptr;
}

QString EarlierRuns::told() const {
    constexpr int longestResult = 160;
    std::vector<QString> lines;
    for (const auto& run : requests | std::views::join) {
        const auto& tool = run.nature();
        if (!tool.changesSomething || tool.isBookkeeping) continue;
        bool isDone = run.result.succeeded();
        // A page's words are none of ours.
        bool isOwn = !run.result.holdsOutsideText.value_or(tool.taints);
        auto result =
            isOwn ? Text::shortened(run.result.output.section('\n', 0, 0), longestResult) : QString();
        lines.push_back("- " + (tool.trace ? tool.trace(run.call, run.result) : run.call.name)
                        + (isDone ? ": done. " : ": NOT done. ") + result);
    }
    if (lines.empty()) return "- nothing was changed";
    constexpr size_t mostTold = 12;
    if (lines.size() > mostTold) lines.erase(lines.begin(), lines.end() - mostTold);
    return Text::joined(lines, "\n");
}

} // namespace orvane
