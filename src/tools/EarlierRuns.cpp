#include "tools/EarlierRuns.h"

#include "base/Text.h"

namespace orvane {

void EarlierRuns::add(std::vector<ToolRun> runs) {
    constexpr size_t mostRequests = 30, mostRead = 4;
    if (runs.empty()) return;
    requests.push_back(std::move(runs));
    // Of older requests only the runs that changed something are kept. Results of reading can be long.
    if (requests.size() > mostRead)
        std::erase_if(requests[requests.size() - mostRead - 1],
                      [](const ToolRun& run) { return !run.nature().changesSomething; });
    if (requests.size() > mostRequests) requests.erase(requests.begin());
}

QString EarlierRuns::told(size_t most) const {
    constexpr int longestResult = 160;
    std::vector<QString> lines;
    for (const auto& request : requests) {
        for (const auto& run : request) {
            const auto& tool = run.nature();
            if (!tool.changesSomething || tool.isBookkeeping) continue;
            bool isDone = run.result.succeeded();
            // Outside text must not be repeated as our own.
            bool isOwn = !run.result.holdsOutsideText.value_or(tool.taints);
            auto result =
                isOwn ? Text::shortened(run.result.output.section('\n', 0, 0), longestResult) : QString();
            lines.push_back("- " + (tool.trace ? tool.trace(run.call, run.result) : run.call.name)
                            + (isDone ? ": done. " : ": NOT done. ") + result);
        }
    }
    if (lines.empty()) return "- nothing was changed";
    if (lines.size() > most) lines.erase(lines.begin(), lines.end() - most);
    return Text::joined(lines, "\n");
}

} // namespace orvane
