#include "screen/AppFinder.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

// As people call it, and as its file is called: "Text Editor", "texteditor".
static std::vector<QString> names(const QString& name, const QString& id) {
    std::vector<QString> names;
    for (const auto& one : {name, id.section('.', -1)}) {
        if (!one.isEmpty()) names.push_back(Text::fold(one));
    }
    return names;
}

std::optional<App> AppFinder::running(const Apps& apps, const QString& name) {
    auto candidates = apps.running();
    std::erase_if(candidates, [](const App& app) { return app.kind != App::Kind::regular; });
    auto wanted = Text::fold(QString(name).remove(".app"));

    auto hasId = [&](const App& app) {
        return !app.id.isEmpty() && app.id.compare(name, Qt::CaseInsensitive) == 0;
    };
    auto hasName = [&](const App& app) { return std::ranges::count(names(app.name, app.id), wanted) > 0; };
    auto hasWord = [&](const App& app) {
        return std::ranges::any_of(names(app.name, app.id),
                                   [&](const QString& one) { return one.split(' ').contains(wanted); });
    };
    auto first = [&](auto fits) -> std::optional<App> {
        auto found = std::ranges::find_if(candidates, fits);
        return found == candidates.end() ? std::nullopt : std::optional(*found);
    };
    if (auto app = first(hasId)) return app;
    if (wanted.isEmpty()) return {};
    if (auto app = first(hasName)) return app;
    return first(hasWord);
}

std::optional<InstalledApp> AppFinder::installed(const Apps& apps, const QString& name) {
    auto all = apps.installed();
    auto found = std::ranges::find(all, name, &InstalledApp::id);
    if (found == all.end()) {
        auto wanted = Text::fold(name.endsWith(".app") ? name.chopped(4) : name);
        found = std::ranges::find_if(all, [&](const InstalledApp& app) {
            return !wanted.isEmpty() && std::ranges::count(names(app.name, app.id), wanted) > 0;
        });
    }
    return found == all.end() ? std::nullopt : std::optional(*found);
}

std::vector<App> AppFinder::runningBrowsers(const Apps& apps) {
    auto browsers = apps.appsFor(QUrl("https://example.com"));
    auto all = apps.running();
    std::erase_if(all, [&](const App& app) {
        return app.kind != App::Kind::regular || !std::ranges::count(browsers, app.id, &InstalledApp::id);
    });
    return all;
}

} // namespace orvane
