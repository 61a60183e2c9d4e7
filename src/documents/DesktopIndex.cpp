#include "documents/DesktopIndex.h"

#include "base/Text.h"

#include <QUrl>

namespace orvane {

namespace {

// The query's words hold only letters and digits, so they are safe in quotation marks.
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

// A command for each index. Most desktops have at most one.
std::vector<Command> commands(const QString& home, const FileNames::Query& query) {
    std::vector<QString> names;
    for (const auto& term : terms(query)) names.push_back("filename:" + term);
    std::vector<Command> all{
        {.program = "/usr/bin/tracker3",
         .arguments = {"sparql", "--dbus-service=org.freedesktop.Tracker3.Miner.Files", "-q", sparql(query)}},
        {.program = "/usr/bin/tinysparql",
         .arguments = {"query", "--dbus-service=org.freedesktop.LocalSearch3", sparql(query)}},
        {.program = "/usr/bin/baloosearch",
         .arguments = {"-d", home, "-l", "1000", Text::joined(names, query.words.empty() ? " OR " : " ")}}};
    for (auto& command : all) {
        command.timeLimit = 3s;
        command.outputLimit = 1 << 20;
        command.errors = Command::Errors::dropped;
    }
    return all;
}

// One program prints URLs among other words, the other prints paths.
std::optional<QString> path(const QString& line) {
    if (line.startsWith('/')) return line;
    auto url = line.indexOf("file://");
    return url < 0 ? std::nullopt : std::optional(QUrl(line.sliced(url)).toLocalFile());
}

} // namespace

Task<std::vector<QString>> DesktopIndex::files(Processes& processes, QString home, FileNames::Query query,
                                               std::stop_token stop) {
    std::vector<QString> files;
    for (const auto& command : commands(home, query)) {
        try {
            // Output from before the time ran out counts, too.
            auto ended = co_await processes.run(command, stop);
            for (const auto& line : QString::fromUtf8(ended.output).split('\n')) {
                if (auto path = orvane::path(line.trimmed())) files.push_back(*path);
            }
            break;
        } catch (const Error&) {
            // The program is not installed.
        }
    }
    co_return files;
}

} // namespace orvane
