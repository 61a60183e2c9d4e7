/*
 * Matches a spoken or written app name against the running or installed apps, from the strictest
 * test to the loosest: id, own name, other names, then a single word. Each step runs only if those
 * before it found nothing, so a loose match cannot displace an exact one. Names are compared in
 * folded form, ids as given.
 */
#include "screen/AppFinder.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

template <class One, class Fits>
static std::optional<One> first(const std::vector<One>& all, Fits fits) {
    auto found = std::ranges::find_if(all, fits);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

// The second argument must already be folded; only the names are folded here.
static bool areNames(const std::vector<QString>& names, const QString& folded) {
    return std::ranges::any_of(names, [&](const QString& name) { return Text::fold(name) == folded; });
}

// The app's name, and the last part of its id: "Text Editor", "texteditor".
template <class One>
static std::vector<QString> names(const One& app) {
    return {app.name, app.id.section('.', -1)};
}

template <class One>
static bool hasWord(const One& app, const QString& folded) {
    return std::ranges::any_of(
        names(app), [&](const QString& name) { return Text::fold(name).split(' ').contains(folded); });
}

std::optional<App> AppFinder::running(const Apps& apps, const QString& name) {
    auto wanted = Text::fold(QString(name).remove(".app"));
    // An empty name has to stop here, or it would equal any empty name or word part.
    if (wanted.isEmpty()) return {};
    auto all = apps.running();
    std::erase_if(all, [](const App& app) { return app.kind != App::Kind::regular; });
    auto files = apps.installed();
    // The id is compared with the name as given, ignoring case, because folding is meant for
    // names.
    auto hasId = [&](const App& app) { return app.id.compare(name, Qt::CaseInsensitive) == 0; };
    auto hasName = [&](const App& app) { return areNames(names(app), wanted); };
    // Other names are read from the installed entry with the same id; a running app without such
    // an entry has none to match.
    auto hasOtherName = [&](const App& app) {
        auto file = std::ranges::find(files, app.id, &InstalledApp::id);
        return file != files.end() && areNames(file->otherNames, wanted);
    };
    if (auto app = first(all, hasId)) return app;
    if (auto app = first(all, hasName)) return app;
    // An app with this very name is installed but not running, so do not take one that only resembles it.
    if (first(files, [&](const InstalledApp& file) { return areNames(names(file), wanted); })) return {};
    if (auto app = first(all, hasOtherName)) return app;
    return first(all, [&](const App& app) { return hasWord(app, wanted); });
}

std::optional<InstalledApp> AppFinder::installed(const Apps& apps, const QString& name) {
    auto wanted = Text::fold(name.endsWith(".app") ? name.chopped(4) : name);
    if (wanted.isEmpty()) return {};
    auto all = apps.installed();
    if (auto app = first(all, [&](const InstalledApp& one) { return one.id == name; })) return app;
    if (auto app = first(all, [&](const InstalledApp& one) { return areNames(names(one), wanted); }))
        return app;
    if (auto app = first(all, [&](const InstalledApp& one) { return areNames(one.otherNames, wanted); }))
        return app;
    // Unlike running(), which takes the first app with the word, this gives nothing when several
    // share it: with two apps that have "editor" in their names, "editor" finds neither.
    std::erase_if(all, [&](const InstalledApp& one) { return !hasWord(one, wanted); });
    return all.size() == 1 ? std::optional(all.front()) : std::nullopt;
}

std::vector<App> AppFinder::runningBrowsers(const Apps& apps) {
    // The address only serves to ask which apps open https links. Running apps are then matched to
    // those by id.
    auto browsers = apps.appsFor(QUrl("https://example.com"));
    auto all = apps.running();
    std::erase_if(all, [&](const App& app) {
        return app.kind != App::Kind::regular || !std::ranges::count(browsers, app.id, &InstalledApp::id);
    });
    return all;
}

} // namespace orvane
