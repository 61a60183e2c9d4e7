#include "safety/PrivateFiles.h"

#include "foundation/PathCanonicalizer.h"

#include <QFile>

#include <filesystem>

namespace orvane {

PrivateFiles PrivateFiles::below(const std::vector<QString>& folders, std::stop_token stop) {
    std::vector<std::filesystem::path> open;
    for (const auto& folder : folders) open.push_back(QFile::encodeName(folder).toStdString());
    PrivateFiles found;
    while (!open.empty() && !stop.stop_requested()) {
        // One that cannot be read here, or is none, hides nothing that the command could read.
        std::error_code error, ignored;
        std::filesystem::directory_iterator entry(open.back(), error), end;
        open.pop_back();
        for (; !error && entry != end; entry.increment(error)) {
            auto name = QFile::decodeName(entry->path().filename().c_str()).toLower();
            auto path = [&] {
                return PathCanonicalizer::canonical(QFile::decodeName(entry->path().c_str()));
            };
            if (name == ".env" || name.startsWith(".env.") || entry->is_socket(ignored)) {
                found.secrets.push_back(path());
            } else if (name == ".git") {
                found.git.push_back(path());
                found.gitPlaces.insert(QFile::decodeName(entry->path().c_str()));
            } else if (!entry->is_symlink(ignored) && entry->is_directory(ignored)) {
                open.push_back(entry->path());
            }
        }
    }
    return found;
}

} // namespace orvane
