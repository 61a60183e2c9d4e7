/*
 * Turns a name that the person used into one file, either through the finder or among the material
 * that the request has already read. A search ends in a path or in a refusal text for the model:
 * one hit is taken at once, several go to the person, and the paths are listed for the model if
 * that choice is unavailable.
 */
#include "documents/PersonFiles.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

Task<PersonFiles::Located> PersonFiles::locate(QString name, RequestScope scope) {
    auto found = co_await m_finder.find(name, FileFinder::Match::similar, scope.stop);
    if (found.size() == 1) co_return Located{.path = found.front().path};
    if (found.empty())
        co_return Located{.refusal = m_finder.nothingFound(name)
                                     + " It may be called otherwise: list_files shows what a folder holds. "
                                       "Else ask the person where it is."};
    auto answer = co_await m_choice.ask(name, "", found, scope);
    if (answer.chosen) co_return Located{.path = answer.chosen->path};
    if (!answer.unavailable)
        co_return Located{.refusal = "The person did not choose a file to read; nothing was read."};
    std::vector<QString> paths;
    for (const auto& file : found) paths.push_back(file.path);
    co_return Located{.refusal = "Several files fit \"" + name + "\": " + Text::joined(paths, "; ")
                                 + ". Read the one meant by its path."};
}

std::optional<Understanding::Material> PersonFiles::alreadyRead(const QString& name,
                                                                const RequestScope& scope) {
    auto files = scope->part<Understanding>().material;
    // The scoring below dereferences the path, so material without one must go first.
    std::erase_if(files, [](const auto& material) { return !material.path; });
    auto query = FileNames::query(name);
    // Each file is tried with the first query before any is tried with the second.
    for (const auto& asked : {FileNames::query(name, FileNames::Endings::written), query}) {
        for (const auto& file : files) {
            if (FileNames::score(*file.path, asked)) return file;
        }
    }
    // Otherwise the file that shares the most words, at least half of them.
    const Understanding::Material* closest = nullptr;
    size_t most = 0;
    for (const auto& file : files) {
        auto words = FileNames::words(file.name);
        auto shared = size_t(std::ranges::count_if(
            query.words, [&](auto& word) { return std::ranges::find(words, word) != words.end(); }));
        // On a tie the earlier file stays, and a file that shares no word is not taken.
        if (shared <= most) continue;
        closest = &file;
        most = shared;
    }
    // Of three words, two are enough (4 >= 3) but one is not (2 < 3).
    return closest && 2 * most >= query.words.size() ? std::optional(*closest) : std::nullopt;
}

} // namespace orvane
