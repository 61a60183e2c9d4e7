/*
 * Turns what a person calls a file into a ranked list of real files in their desktop, documents
 * and downloads folders. `find` tries ever looser readings of the name and stops at the first that
 * gives something, while `findMentioned` goes the other way and looks for file names inside the
 * person's words. Both walk the folders on the worker and cut the sorted result in `best`;
 * `search` adds paths from the desktop index. Before a walk, `openRoots` tries the folders on
 * separate threads, which report through `m_state` under its mutex.
 */
#include "documents/FileFinder.h"

#include "base/Text.h"
#include "documents/DesktopIndex.h"
#include "formats/FileKind.h"
#include "foundation/OrvaneLog.h"
#include "foundation/PathCanonicalizer.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <filesystem>
#include <thread>

namespace orvane {

namespace {

// The person waits for the result. This many entries take well under a second.
constexpr int mostItems = 250'000;
// A root is level 1, so a file in root/a/b/c is still seen and one in root/a/b/c/d is not.
constexpr int deepest = 4;
// A folder that takes longer is skipped until it answers.
constexpr auto folderAnswers = 1500ms;

// Folders and files that belong to programs.
bool isForeign(const QString& name) {
    return name.startsWith('.') || name.endsWith(".app") || name == "node_modules"
           || name.endsWith(".photoslibrary") || name == "Library";
}

// Whether the words name a document at all.
bool speaksOfDocument(const std::vector<QString>& words) {
    static const std::set<QString> one{"notes",  "note",        "memo", "report",   "contract", "invoice",
                                       "budget", "resume",      "cv",   "deck",     "slides",   "slide",
                                       "sheet",  "spreadsheet", "file", "document", "brief",    "minutes",
                                       "spec",   "proposal",    "jd"};
    static const char* const several[] = {"ghi chu",  "bien ban",  "bao cao", "hop dong", "tai lieu",
                                          "ke hoach", "bang tinh", "hoa don", "de xuat"};
    auto text = " " + Text::joined(words, " ") + " ";
    auto isOne = [&](const QString& word) {
        // "Pages", "numbers" and "key" are also ordinary words.
        const auto* kind = FileKind::said(word);
        return one.contains(word) || (kind && kind->reader != FileKind::Reader::preview);
    };
    return std::ranges::any_of(words, isOne) || std::ranges::any_of(several, [&](auto* phrase) {
               return text.contains(" " + QString(phrase) + " ");
           });
}

} // namespace

QString FileFinder::Candidate::folder(const QString& home) const {
    return PathCanonicalizer::withTilde(path.section('/', 0, -2), home);
}

FileFinder::FileFinder(const PathPolicy& paths, PersonFolders folders, Processes& processes, Answers answers)
    : m_paths(paths), m_folders(std::move(folders)), m_processes(processes), m_answers(std::move(answers)) {}

// Canonical, because `isOwnFile` compares paths as text. Two folders that are the same place give
// one root, else its files would be listed twice.
std::vector<QString> FileFinder::roots() const {
    std::vector<QString> roots;
    for (const auto& folder : {m_folders.desktop, m_folders.documents, m_folders.downloads}) {
        auto root = m_paths.canonical(folder);
        if (std::ranges::find(roots, root) == roots.end()) roots.push_back(root);
    }
    return roots;
}

// Expects a path without links, since it is compared with the roots as text. The added slash keeps
// "Documents2/x" from counting as inside "Documents".
bool FileFinder::isOwnFile(const QString& path) const {
    for (const auto& root : roots()) {
        if (!path.startsWith(root + "/")) continue;
        // Only the parts below the root are tested: "x/.git/y" is refused, yet a root that itself
        // lies in a hidden folder works.
        return std::ranges::none_of(path.sliced(root.size() + 1).split('/'), isForeign)
               && !m_paths.refusal(path, PathPolicy::Operation::read);
    }
    return false;
}

// Walked and indexed files both pass through here. Gives nothing for a folder, a missing file or
// one outside the roots.
std::optional<FileFinder::Candidate> FileFinder::candidate(const QString& path) const {
    QFileInfo info(path);
    if (!info.isFile() || !isOwnFile(path)) return {};
    return Candidate{.path = path, .size = info.size(), .modified = info.lastModified()};
}

bool FileFinder::canBeListed(const QString& folder) {
    std::error_code error;
    std::filesystem::directory_iterator entries(QFile::encodeName(folder).toStdString(), error);
    return !error;
}

// The roots that can be listed now. A separate thread tries each root first, since that may never end.
std::vector<QString> FileFinder::openRoots() const {
    auto roots = this->roots();
    std::unique_lock lock(m_state->mutex);
    for (const auto& root : roots) {
        // Skips a root that has opened before or whose thread is still waiting, so a dead drive
        // holds one thread and not one more for each search.
        if (m_state->open.contains(root) || !m_state->asked.insert(root).second) continue;
        // The thread owns copies and never touches `this`, as the finder may be gone when the
        // folder answers. It is detached because joining it could wait forever.
        std::thread([state = m_state, answers = m_answers, root] {
            bool isOpen = answers(root);
            std::lock_guard lock(state->mutex);
            // Erased on a "no" as well: the root is then neither open nor asked, and the next call
            // tries it again.
            state->asked.erase(root);
            if (isOpen) state->open.insert(root);
            state->answered.notify_all();
        }).detach();
    }
    // Waiting releases the mutex, which the threads need to report. It ends early once no root is
    // left unanswered, those from earlier calls included.
    m_state->answered.wait_for(lock, folderAnswers, [&] { return m_state->asked.empty(); });
    for (const auto& root : m_state->asked)
        OrvaneLog::automation.info("[Files] " + personal(root)
                                   + " does not answer: not looked in until it does.");
    std::erase_if(roots, [&](const QString& root) { return !m_state->open.contains(root); });
    return roots;
}

std::vector<QString> FileFinder::waitingFolders() const {
    std::lock_guard lock(m_state->mutex);
    std::vector<QString> names;
    for (const auto& root : m_state->asked) names.push_back(root.section('/', -1));
    std::ranges::sort(names);
    return names;
}

QString FileFinder::nothingFound(const QString& name) const {
    auto text = "No file named like \"" + name + "\" in Desktop, Documents or Downloads.";
    if (auto waiting = waitingFolders(); !waiting.empty())
        text += " " + Text::joined(waiting, ", ") + " did not answer, so it was not looked in; say so.";
    return text;
}

// Files for which `rate` gives a score, level by level: people mostly mean files near the top.
std::vector<FileFinder::Found> FileFinder::walk(int depth, int mostItems, const Rate& rate,
                                                const std::stop_token& stop) const {
    std::vector<Found> found;
    for (const auto& root : openRoots()) {
        std::deque<std::pair<std::filesystem::path, int>> folders{{QFile::encodeName(root).toStdString(), 1}};
        // `items` starts anew for each root, so a huge desktop does not use up the share of the
        // documents. Taking from the front and adding at the back finishes one level before the
        // next. A stop is noticed between folders.
        for (int items = 0; !folders.empty() && items <= mostItems && !stop.stop_requested();
             folders.pop_front()) {
            // The references stay valid while subfolders are appended, since a deque does not move
            // its elements then; the folder is popped only after the loop body.
            const auto& [folder, level] = folders.front();
            std::error_code error, ignored;
            std::filesystem::directory_iterator entry(folder, error), end;
            // Skipped entries count too. With a limit of 2, the third entry makes `items` 3, which
            // ends this loop and the one over the root's folders.
            for (; !error && entry != end && ++items <= mostItems; entry.increment(error)) {
                auto name = QFile::decodeName(entry->path().filename().c_str());
                // Links are not followed: they could lead out of the roots or around in a circle.
                if (isForeign(name) || entry->is_symlink(ignored)) continue;
                if (entry->is_directory(ignored)) {
                    if (level < depth) folders.emplace_back(entry->path(), level + 1);
                    continue;
                }
                auto score = entry->is_regular_file(ignored) ? rate(name) : std::nullopt;
                if (!score) continue;
                if (auto file = candidate(QFile::decodeName(entry->path().c_str())))
                    found.push_back({*file, *score});
            }
        }
    }
    return found;
}

// The best first; of equally good ones the newest.
static auto order(const auto& found) {
    return std::pair(-found.score, -found.candidate.modified.toMSecsSinceEpoch());
}

// A template because `Found` is private in FileFinder and cannot be named here.
template <class Found>
static std::vector<FileFinder::Candidate> best(std::vector<Found> found, size_t count) {
    std::ranges::stable_sort(found, {}, order<Found>);
    std::vector<FileFinder::Candidate> files;
    for (const auto& each : found) {
        if (files.size() < count) files.push_back(each.candidate);
    }
    return files;
}

Task<std::vector<FileFinder::Found>> FileFinder::search(FileNames::Query query, std::stop_token stop) {
    std::vector<Found> found;
    if (query.isEmpty()) co_return found;
    auto indexed = DesktopIndex::files(m_processes, m_folders.home, query, stop);
    auto walk = [this, query, stop] {
        auto rate = [&](const QString& name) { return FileNames::score(name, query); };
        return this->walk(deepest, mostItems, rate, stop);
    };
    found = co_await m_worker.run(walk, stop);
    auto more = co_await std::move(indexed);
    auto join = [this, &found, &more, &query] {
        std::set<QString> seen;
        for (const auto& each : found) seen.insert(each.candidate.path);
        for (const auto& path : more) {
            // The index may name a file through a link, so the real path is rated and compared. A
            // file that the walk already gave is skipped.
            auto real = m_paths.canonical(path);
            auto score = FileNames::score(real, query);
            if (!score || !seen.insert(real).second) continue;
            if (auto file = candidate(real)) found.push_back({*file, *score});
        }
    };
    if (!more.empty()) co_await m_worker.run(join);
    auto isLoose = [&](const Found& each) { return !FileNames::holdsWords(each.candidate.path, query); };
    // Loose fits stay only when nothing better exists: for "pho", "Phone list" goes once "Pho bo"
    // is found.
    if (!std::ranges::all_of(found, isLoose)) std::erase_if(found, isLoose);
    // Only a CV reaches 10; the other parts of a score add up to 6 at most (2 + 1 + 3).
    bool hasCV = std::ranges::any_of(found, [](const Found& each) { return each.score >= 10; });
    if (query.wantsCV && hasCV) std::erase_if(found, [](const Found& each) { return each.score < 10; });
    co_return found;
}

Task<std::vector<FileFinder::Candidate>> FileFinder::find(QString name, Match match, std::stop_token stop) {
    // For "phone numbers", `named` keeps "numbers" as a word and can find "Phone numbers.txt".
    // `query` may read it as an ending, so it is tried only when `named` found nothing.
    auto query = FileNames::query(name), named = FileNames::query(name, FileNames::Endings::written);
    auto found = co_await search(named, stop);
    if (found.empty() && named != query) found = co_await search(query, stop);
    auto ending = FileKind::ending(name);
    if (found.empty() && !ending.isEmpty() && ending.size() <= 5) {
        // With an unknown ending, "plan.xyz" asks for the words "plan" and "xyz", but a file's
        // words leave out its ending, so the very file does not fit. Without the ending both it
        // and "plan.docx" do.
        auto anyKind = FileNames::query(FileNames::withoutEnding(name));
        found = co_await search(anyKind, stop);
        // The ending may be unknown to us. If some files have it, only these count.
        auto isOther = [&](const Found& each) { return FileKind::ending(each.candidate.path) != ending; };
        if (!std::ranges::all_of(found, isOther)) std::erase_if(found, isOther);
    }
    if (found.empty() && match == Match::similar && query.words.size() >= 2) {
        auto walk = [this, query, stop] {
            auto rate = [&](const QString& file) -> std::optional<int> {
                auto words = FileNames::words(FileNames::withoutEnding(file));
                auto shared = std::ranges::count_if(query.words, [&](const QString& word) {
                    return std::ranges::find(words, word) != words.end();
                });
                // At least half of the words: one of two is enough, of three it takes two.
                if (shared == 0 || size_t(2 * shared) < query.words.size()) return {};
                // A shared word outweighs the right kind: two words give 8, one word and the right
                // kind 7.
                return int(4 * shared) + (query.kinds.contains(FileKind::ending(file)) ? 3 : 0);
            };
            return this->walk(deepest, mostItems, rate, stop);
        };
        found = co_await m_worker.run(walk, stop);
    }
    co_return best(std::move(found), mostFound);
}

Task<std::vector<FileFinder::Candidate>> FileFinder::findMentioned(std::vector<QString> said,
                                                                   std::stop_token stop) {
    std::vector<QString> words;
    for (const auto& text : said) {
        auto more = FileNames::words(text);
        words.insert(words.end(), more.begin(), more.end());
    }
    if (!speaksOfDocument(words)) co_return std::vector<Candidate>();
    auto text = " " + Text::joined(words, " ") + " ";
    auto walk = [this, text, stop] {
        auto rate = [&](const QString& file) -> std::optional<int> {
            const auto& kind = FileKind::of(file);
            if (!kind.isKnown() || kind.reader == FileKind::Reader::none) return {};
            // "My budget plan.docx" becomes "budget plan", which stands in "open the budget plan".
            auto name = FileNames::withoutFillers(FileNames::words(FileNames::withoutEnding(file)));
            // A short name such as "To do" turns up in ordinary talk, so two words with seven
            // characters together are the least that counts.
            bool isNamed = name.size() >= 2 && Text::joined(name, "").size() >= 7
                           && text.contains(" " + Text::joined(name, " ") + " ");
            return isNamed ? std::optional(int(name.size())) : std::nullopt;
        };
        return this->walk(3, 5'000, rate, stop);
    };
    auto found = co_await m_worker.run(walk, stop);
    co_return best(std::move(found), 2);
}

} // namespace orvane
