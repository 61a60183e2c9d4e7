#include "documents/DesktopIndex.h"

#include "base/Text.h"

#include <QFileInfo>
#include <QUrl>

namespace orvane {

namespace {

// The query's words are letters and digits, so they end no quoted text.
std::vector<QString> terms(const FileNames::Query& query) {
    return query.words.empty() ? std::vector<QString>{"cv", "resume"} : query.words;
}

QString sparql(const FileNames::Query& query) {
    std::vector<QString> conditions;
    for (const auto& term : terms(query)) conditions.push_back("CONTAINS(?plain, \"" + term + "\")");
    auto condition = Text::joined(conditions, query.words.empty() ? " || " : " && ");
    return "SELECT ?url WHERE { ?file a nfo:FileDataObject ; nie:url ?url ; nfo:fileName ?name . "
           "BIND(REPLACE(tracker:unaccent(LCASE(?name)), \"đ\", \"d\") AS ?plain) FILTER("
           + condition + ") } LIMIT 1000";
}

std::optional<Command> command(const QString& home, const FileNames::Query& query) {
    auto isThere = [](const char* program) { return QFileInfo(program).isExecutable(); };
    Command command{.timeLimit = 3s, .outputLimit = 1 << 20, .errors = Command::Errors::dropped};
    if (isThere("/usr/bin/tracker3")) {
        command.program = "/usr/bin/tracker3";
        command.arguments = {"sparql", "--dbus-service=org.freedesktop.Tracker3.Miner.Files", "-q",
                             sparql(query)};
    } else if (isThere("/usr/bin/tinysparql")) {
        command.program = "/usr/bin/tinysparql";
        command.arguments = {"query", "--dbus-service=org.freedesktop.LocalSearch3", sparql(query)};
    } else if (isThere("/usr/bin/baloosearch")) {
        std::vector<QString> names;
        for (const auto& term : terms(query)) names.push_back("filename:" + term);
        command.program = "/usr/bin/baloosearch";
        command.arguments = {"-d", home, "-l", "1000",
                             Text::joined(names, query.words.empty() ? " OR " : " ")};
    } else {
        return {};
    }
    return command;
}

// One program writes addresses among other words, the other paths.
std::optional<QString> path(const QString& line) {
    if (line.startsWith('/')) return line;
    auto url = line.indexOf("file://");
    return url < 0 ? std::nullopt : std::optional(QUrl(line.sliced(url)).toLocalFile());
}

} // namespace

Task<std::vector<QString>> DesktopIndex::files(Processes& processes, QString home, FileNames::Query query,
                                               std::stop_token stop) {
    std::vector<QString> files;
    auto command = orvane::command(home, query);
    if (!command) co_return files;
    try {
        // What was written before the time ran out counts too.
        auto ended = co_await processes.run(*command, stop);
        for (const auto& line : QString::fromUtf8(ended.output).split('\n')) {
            if (auto path = orvane::path(line.trimmed())) files.push_back(*path);
        }
    } catch (const Error&) {
    }
    co_return files;
}

} // namespace orvane
