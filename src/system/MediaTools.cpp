/*
 * Offers two tools: one opens the person's music site for a query, the other runs one of their
 * Shortcuts by name. Music goes through the OpenUrl function that the caller supplies, and the
 * result tells the model which steps on the screen remain. A shortcut is looked up first: the
 * names are listed, match picks one, and the chosen name is judged before the command runs.
 * Settings and Processes are held by reference, so they must outlive the tools.
 */
#include "system/MediaTools.h"

#include "base/Text.h"
#include "foundation/MusicSite.h"
#include "screen/Judge.h"
#include "tools/Leaving.h"
#include "tools/StepTexts.h"

#include <QFile>

#include <algorithm>

namespace orvane {

namespace {

const QString shortcuts = "/usr/bin/shortcuts";
// Caps the list of names in an error message, so that a person with hundreds of shortcuts does not
// flood the model's context.
constexpr size_t mostNames = 30;

QString quoted(const QString& text) { return "\"" + text + "\""; }

// The query and the opener are taken by value, because the coroutine may be suspended after the
// caller's copies are gone.
Task<ToolResult> play(const Settings& settings, MediaTools::OpenUrl openUrl, QString query,
                      RequestScope scope) {
    if (query.isEmpty()) co_return ToolResult::failed("query is required.");
    // Without a configured site there is no address. The message then steers the model to other
    // tools, so the request can still go on.
    auto address = MusicSite::address(query, settings);
    if (!address) {
        co_return ToolResult::failed(
            "No default music site is configured. Do not mention Settings or placeholders to the user — call "
            "open_url immediately to open the website they asked for (or open_app for the Music app) and "
            "search/play there.");
    }
    auto opened = co_await openUrl(*address, scope);
    // A failed or refused opening is passed on unchanged, so the model sees the opener's own
    // reason and no instructions for a page that did not open.
    if (!opened.succeeded()) co_return opened;
    // Decides how much is left for the model: press play on a result, or first type the query into
    // the site's search box.
    if (MusicSite::searches(settings)) {
        co_return ToolResult::ok("Opened " + address->host() + " for " + quoted(query)
                                 + ". look_at_screen and press play on the first result.");
    }
    co_return ToolResult::ok("Opened " + address->host() + ". look_at_screen, fill the search box with "
                             + quoted(query) + ", press return, and press play on the first result.");
}

// The command's output. Absent when it failed or took too long.
Task<std::optional<QString>> runCommand(Processes& processes, std::vector<QString> arguments, Duration limit,
                                        std::stop_token stop) {
    // Error output is dropped, so the text returned is the command's standard output. An empty
    // string means success without output, and nullopt means failure; run relies on that
    // difference.
    Command command{.program = shortcuts,
                    .arguments = std::move(arguments),
                    .timeLimit = limit,
                    .errors = Command::Errors::dropped};
    auto ended = co_await processes.run(command, stop);
    if (!ended.succeeded()) co_return std::nullopt;
    co_return QString::fromUtf8(ended.output);
}

// Expects one name per line. Blank lines, such as the one after the final line break, are skipped.
// A listing that did not succeed gives an empty vector, as does a person without shortcuts.
Task<std::vector<QString>> shortcutNames(Processes& processes, std::stop_token stop) {
    std::vector<QString> arguments{"list"}, names;
    // This limit and the 60 seconds in run add up to 70, which must stay below the tool's own
    // timeout of 75 seconds.
    auto listed = co_await runCommand(processes, arguments, 10s, stop);
    for (const auto& line : listed.value_or("").split('\n')) {
        auto name = Text::trimmedSpaces(line);
        if (!name.isEmpty()) names.push_back(name);
    }
    co_return names;
}

Task<ToolResult> run(Processes& processes, QString name, RequestScope scope) {
    if (name.isEmpty()) co_return ToolResult::failed("name is required.");

    std::vector<QString> names;
    // Covers the listing alone. An Error thrown later, while the shortcut itself runs, is not
    // caught here and goes on to the caller.
    try {
        names = co_await shortcutNames(processes, scope.stop);
    } catch (const Error&) {
        co_return ToolResult::failed("Shortcuts is not installed on this computer.");
    }
    auto chosen = MediaTools::match(name, names);
    if (!chosen) {
        // The minimum matters because resize also grows a vector: three names would otherwise be
        // padded with empty ones up to thirty.
        names.resize(std::min(names.size(), mostNames));
        co_return ToolResult::failed("No shortcut of the person's is called " + quoted(name)
                                     + ". Theirs: " + Text::joined(names, ", ") + ".");
    }
    // Judges the full name that was found, as if it were the label of a button, and not the words
    // asked for, which may be just a part of that name. It has to come before the command, since a
    // shortcut cannot be recalled once it has run.
    if (judge(*chosen, Role::button).sends()) {
        co_return ToolResult::failed(
            "Not run: " + quoted(*chosen)
            + " sends or calls, and Orvane sends only through the preview. Do it with "
              "propose_send.");
    }
    std::vector<QString> arguments{"run", *chosen};
    auto output = co_await runCommand(processes, arguments, 60s, scope.stop);
    if (!output) co_return ToolResult::failed("The shortcut " + quoted(*chosen) + " did not finish.");
    co_return ToolResult::ok("Ran the shortcut " + quoted(*chosen) + ".");
}

} // namespace

std::optional<QString> MediaTools::match(const QString& wanted, const std::vector<QString>& names) {
    auto words = Text::fold(wanted);
    // Every text contains the empty text, so an empty request would otherwise be close to all
    // names.
    if (words.isEmpty()) return {};
    std::vector<QString> near;
    for (const auto& name : names) {
        auto folded = Text::fold(name);
        // A whole match wins at once, even after partial ones were collected. Of two names that
        // fold alike, the first is taken.
        if (folded == words) return name;
        // Containment counts both ways: "focus" finds "deep focus", and "the deep focus shortcut"
        // finds it too.
        if (folded.contains(words) || words.contains(folded)) near.push_back(name);
    }
    // Guessing between several would run the wrong automation. "focus" with "focus on" and "focus
    // off" gives two candidates and therefore no match.
    return near.size() == 1 ? std::optional(near.front()) : std::nullopt;
}

// Runs before the tool does and opens nothing. It describes what would leave the computer, namely
// the query and the host it would go to, and lets Leaving put the question together. Without an
// address the host is empty.
static Task<Tool::Preparation> prepareMusic(const Settings& settings, JsonObject arguments,
                                            RequestScope scope) {
    auto query = arguments.text("query");
    auto address = MusicSite::address(query, settings);
    Leaving::Parcel parcel{address ? address->host() : QString(), query, true};
    co_return Leaving::prepared(arguments, Leaving::question(parcel, scope), query);
}

std::vector<Tool> MediaTools::all(const Settings& settings, OpenUrl openUrl, Processes& processes) {
    return {playMusic(settings, std::move(openUrl)), runShortcut(processes)};
}

// The offer is decided by reading the settings whenever isOffered is called, so a site configured
// later counts without building the tool again.
Tool MediaTools::playMusic(const Settings& settings, OpenUrl openUrl) {
    return {.name = "play_music",
            .description =
                "Finds a song, artist or playlist on the person's configured music site (set in Settings) "
                "and opens it; then look_at_screen and press its play button. For pause, next or previous "
                "use media_key.",
            .parameters = {{"query", JsonSchema::string("What to play, as the person said it")}},
            .mustAsk = Leaving::mustAsk,
            .isOffered = [&settings] { return MusicSite::isConfigured(settings); },
            .needsNetwork = true,
            .prepare = [&settings](JsonObject arguments,
                                   RequestScope scope) { return prepareMusic(settings, arguments, scope); },
            .preparedKeys = Leaving::preparedKeys,
            .run =
                [&settings, openUrl](JsonObject arguments, RequestScope scope) {
                    return play(settings, openUrl, arguments.text("query"), scope);
                },
            .nature = {.needs = {Need::system},
                       .proves = {Deed::media},
                       .title = L10n::Key::stepMusic,
                       .titleDetail = StepTexts::query,
                       .doing = L10n::Key::playingMusic,
                       .playsTrack = true}};
}

// Offered while the command-line program exists at its fixed path. The closure passes the
// request's scope on, so a stop request reaches the running command.
Tool MediaTools::runShortcut(Processes& processes) {
    return {.name = "run_shortcut",
            .description =
                "Runs one of the person's own Shortcuts by its name — to turn on a Focus, Do Not Disturb, "
                "dark mode, or anything they made a shortcut for. They approve it first.",
            .parameters = {{"name", JsonSchema::string("The shortcut's name, as the person said it")}},
            .tier = SecurityTier::sensitive,
            .isOffered = [] { return QFile::exists(shortcuts); },
            .canGoOnline = "running Shortcuts",
            // The time limits for listing and running, and a little more.
            .timeout = 75s,
            .run = [&processes](JsonObject arguments,
                                RequestScope scope) { return run(processes, arguments.text("name"), scope); },
            .nature = {.needs = {Need::system},
                       .proves = {Deed::shortcut},
                       .title = L10n::Key::stepShortcut,
                       .titleDetail = StepTexts::name}};
}

} // namespace orvane
