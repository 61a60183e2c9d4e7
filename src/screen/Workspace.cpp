/*
 * Condenses the platform's lists of windows and running apps into a few lines of text. One lookup
 * by process gives the titles for both the active app and the open ones, and the tab lines arrive
 * ready-made and go last. Separate limits on titles, apps and the whole text keep the result
 * small.
 */
#include "screen/Workspace.h"

#include "base/Text.h"
#include "platform/Windows.h"

#include <algorithm>

namespace orvane {

namespace {

constexpr size_t mostApps = 12;
constexpr int mostCharacters = 1500;

// The first titled window of the process in list order counts as the front one. Windows without a
// title are passed over.
QString frontTitle(const std::vector<Window>& windows, const App& app) {
    auto window = std::ranges::find_if(
        windows, [&](const Window& one) { return one.pid == app.pid && !one.title.isEmpty(); });
    return window == windows.end() ? QString() : window->title;
}

} // namespace

QString Workspace::windowTitle(const Platform& computer, const App& app) {
    return frontTitle(computer.windows.all(), app);
}

QString Workspace::describe(const Platform& computer, const std::optional<App>& active,
                            const std::vector<QString>& browserTabs) {
    auto windows = computer.windows.all();
    std::vector<QString> lines;
    if (active && !active->name.isEmpty()) {
        auto title = Text::first(frontTitle(windows, *active), 60);
        lines.push_back("Active: " + active->name + (title.isEmpty() ? "" : " — \"" + title + "\""));
    }

    std::vector<QString> open;
    for (const auto& app : computer.apps.running()) {
        if (app.kind != App::Kind::regular || app.name.isEmpty()) continue;
        // Counted after the filter, so skipped apps use up none of the twelve places.
        if (open.size() == mostApps) break;
        auto title = frontTitle(windows, app);
        if (Text::isLongerThan(title, 40)) title = Text::first(title, 40) + "…";
        open.push_back(app.name + (title.isEmpty() ? "" : " (\"" + title + "\")"));
    }
    if (!open.empty()) lines.push_back("Open apps: " + Text::joined(open, ", "));

    lines.insert(lines.end(), browserTabs.begin(), browserTabs.end());
    return Text::shortened(Text::joined(lines, "\n"), mostCharacters);
}

} // namespace orvane
