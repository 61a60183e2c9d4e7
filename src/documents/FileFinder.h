// Finds the person's files by how they speak of them: in their folders, and in the desktop's index where there is one.
//
//     auto found = co_await finder.find("budget spreadsheet", FileFinder::Match::similar, scope.stop);
#pragma once

#include "base/Worker.h"
#include "documents/FileNames.h"
#include "platform/Processes.h"
#include "safety/PathPolicy.h"

#include <QDateTime>

#include <deque>
#include <mutex>

namespace orvane {

class FileFinder {
public:
    struct Candidate {
        // Without links.
        QString path;
        qint64 size = 0;
        QDateTime modified;

        QString name() const { return path.section('/', -1); }
        // For people: "~/Documents".
        QString folder(const QString& home) const;
        bool operator==(const Candidate&) const = default;
    };
    // `similar` also takes files that share half of the words: good enough to be read, not to be sent.
    enum class Match { exact, similar };
    static constexpr size_t mostFound = 8;

    // `answers`: whether a folder can be listed. It may block forever.
    using Answers = std::function<bool(const QString& folder)>;
    FileFinder(const PathPolicy& paths, PersonFolders folders, Processes& processes,
               Answers answers = canBeListed);

    // The best first, at most `mostFound`.
    Task<std::vector<Candidate>> find(QString name, Match match, std::stop_token stop);
    // Files whose whole name is among the person's words, at most two.
    Task<std::vector<Candidate>> findMentioned(std::vector<QString> said, std::stop_token stop);

    // The folders to search: the desktop, documents and downloads.
    std::vector<QString> roots() const;
    const QString& home() const { return m_folders.home; }
    // Folders that have not answered yet, by their names: a drive on the network may be asleep or gone.
    std::vector<QString> waitingFolders() const;
    // What the model is told when `find` found nothing.
    QString nothingFound(const QString& name) const;
    // Whether the file is inside the roots, not hidden, no part of a program, and allowed by the path policy.
    bool isOwnFile(const QString& path) const;

private:
    struct Found {
        Candidate candidate;
        int score = 0;
    };
    using Rate = std::function<std::optional<int>(const QString& path)>;

    Task<std::vector<Found>> search(FileNames::Query query, std::stop_token stop);
    // Runs on the worker.
    std::vector<QString> openRoots() const;
    std::vector<Found> walk(int depth, int mostItems, const Rate& rate, const std::stop_token& stop) const;
    static bool canBeListed(const QString& folder);
    std::optional<Candidate> candidate(const QString& path) const;

    // Shared with the threads that wait for a folder, which may outlive this object.
    struct Folders {
        std::mutex mutex;
        std::condition_variable answered;
        std::set<QString> open;
        std::set<QString> asked;
    };

    const PathPolicy& m_paths;
    const PersonFolders m_folders;
    Processes& m_processes;
    const Answers m_answers;
    std::shared_ptr<Folders> m_state = std::make_shared<Folders>();
    Worker m_worker{"file-search"};
};

} // namespace orvane
