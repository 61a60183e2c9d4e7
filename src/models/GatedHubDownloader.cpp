/*
 * Turns a model id into verified files on the disk. download() enters the run in m_running and
 * hands over to downloadNow(), which takes a snapshot from the cache through onDisk() or from the
 * network through fetch(), then checks its contents on a worker. fetch() asks the gate before any
 * request, while listed() and wanted() look for a commit whose files agree with the manifest.
 * Whether a cached folder will do is judged by folderOf() and isWhole(), before the contents are
 * hashed.
 */
#include "models/GatedHubDownloader.h"

#include "base/Files.h"
#include "models/SealWatch.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

namespace orvane {

GatedHubDownloader::GatedHubDownloader(NetworkGate gate, HubClient& hub, Clock& clock,
                                       const ModelManifest& manifest)
    : m_gate(std::move(gate)), m_hub(hub), m_clock(clock), m_manifest(manifest) {}

Task<ModelFiles> GatedHubDownloader::download(Request request, std::stop_token stop) {
    // Ids that the manifest does not know must be OWNER/NAME, each half beginning with a word
    // character: "owner/model-1.5" passes, "../model" and "a/b/c" do not.
    static const QRegularExpression owned(R"(\A\w[\w.-]*/\w[\w.-]*\z)");
    if (!m_manifest.entry(request.id) && !owned.match(request.id).hasMatch()) throw DownloadError(request.id);

    // Leaves the list on every way out, whether by return, exception or stop. The entry goes
    // before the signal is sent, so that stopDownloads() finds the list already shorter. A
    // std::list keeps this iterator valid while other downloads come and go.
    struct Ending {
        GatedHubDownloader& downloader;
        std::list<Running>::iterator running;
        ~Ending() {
            downloader.m_running.erase(running);
            downloader.m_ended.send();
        }
    } ending{*this, m_running.insert(m_running.end(), Running{request.id, {}})};
    // The caller's stop is passed on to the entry's own source, so the steps below watch one token
    // for both the caller and stopDownload().
    std::stop_callback pass(stop, [source = ending.running->stop]() mutable { source.request_stop(); });
    co_return co_await downloadNow(std::move(request), ending.running->stop.get_token());
}

Task<> GatedHubDownloader::stopDownloads() {
    for (auto& running : m_running) running.stop.request_stop();
    // A stop request only asks, and each signal reports one ended download, so the list is looked
    // at again after each. Nothing suspends between that look and the connection, so no ending is
    // missed on the main thread.
    while (!m_running.empty()) {
        Completion<> ended;
        auto subscription = m_ended.connect([ended] { ended.finish(); });
        co_await ended;
    }
}

// Returns at once, without waiting for the end. Several downloads of one id may run, and all of
// them are asked to stop.
void GatedHubDownloader::stopDownload(const QString& id) {
    for (auto& running : m_running) {
        if (running.id == id) running.stop.request_stop();
    }
}

Task<ModelFiles> GatedHubDownloader::downloadNow(Request request, std::stop_token stop) {
    const auto id = request.id;
    const auto revision =
        request.revision.value_or("main") == "main" ? m_manifest.revision(id) : *request.revision;
    std::optional<HubClient::Snapshot> snapshot;
    // When the gate refuses the check for updates, fetch() returns nothing and the copy on the
    // disk serves. If there is none, the gate is asked again, now for a download. Errors are not
    // caught here: a check that fails on the network ends the download even when there is a copy
    // on the disk.
    if (request.useLatest) snapshot = co_await fetch(request, revision, "check for updates to " + id, stop);
    if (!snapshot) snapshot = onDisk(request, revision);
    if (!snapshot) snapshot = co_await fetch(request, revision, "download model " + id, stop);
    if (!snapshot) throw AirGapError("the model " + id);
    // Runs on the worker, so it has its own copies of the snapshot, id and token. The digests in
    // found.hashed come from this fetch; the map is empty for a snapshot from the disk.
    auto verify = [&manifest = m_manifest, found = *snapshot, id, stop] {
        try {
            manifest.verify(found.folder, id, found.hashed, stop);
        } catch (const VerificationError& error) {
            setAside(found.folder, error);
            throw;
        }
    };
    co_await m_verifying.run(verify, stop);
    co_return m_manifest.files(snapshot->folder, id);
}

// Sets a file aside when its contents do not match the digest in its cache name: no program can use it. The model then
// counts as missing, and the next download fetches the file anew.
void GatedHubDownloader::setAside(const QString& folder, const VerificationError& error) {
    // A snapshot holds links, so the path is followed to the blob itself. If the file does not
    // exist, the path is empty, no digest is found and nothing is moved.
    auto contents = QFileInfo(folder + "/" + error.file).canonicalFilePath();
    auto digest = HubCache::digestOf(QFileInfo(contents).fileName());
    // If the manifest expects digest A and the blob is named B, it is taken for another version,
    // which other programs may still use, and stays. If it is named A and fails, its contents
    // contradict its name.
    bool isWhatItsNameSays =
        error.kind == VerificationError::Kind::checksumMismatch && error.expected != digest;
    if (digest && !isWhatItsNameSays) Files::setAside(contents);
}

void GatedHubDownloader::distrust(const QString& id) {
    // This is the folder that a download without a revision would find, as both ask folderOf()
    // with the manifest's revision. Without a folder there is nothing to do.
    if (auto folder = folderOf(id, m_manifest.revision(id))) m_manifest.distrust(*folder);
}

Task<std::optional<HubClient::Snapshot>> GatedHubDownloader::fetch(Request request, QString revision,
                                                                   QString purpose, std::stop_token stop) {
    bool permitted = co_await m_gate.permits(purpose);
    // A refusal is not an error here, so that downloadNow() can turn to the disk.
    if (!permitted) co_return std::nullopt;

    SealWatch watch(m_gate, m_clock, purpose, stop);
    try {
        auto listing = co_await listed(request, revision, watch.token());
        listing.model = request.id;
        co_return co_await m_hub.fetch(listing, request.progress, watch.token());
    } catch (const Cancelled&) {
        // The watch's token ends the work both when the caller stops and when the assistant is
        // sealed. Only sealing becomes an AirGapError; the caller's own stop stays Cancelled.
        if (!watch.hasSealed()) throw;
    }
    throw AirGapError("the model " + request.id);
}

Task<HubClient::Listing> GatedHubDownloader::listed(Request request, QString revision, std::stop_token stop) {
    const auto repository = m_manifest.repository(request.id);
    std::exception_ptr difference;
    auto choose = [&](HubClient::Listing& listing) {
        try {
            listing.files = wanted(listing.files, request);
            return true;
        } catch (const VerificationError&) {
            // The first difference is kept, which is that of the newest commit, and it is what the
            // caller gets if no older commit fits either.
            if (!difference) difference = std::current_exception();
            return false;
        }
    };
    auto newest = co_await m_hub.list(repository, revision, stop);
    if (choose(newest)) co_return newest;
    auto commits = co_await m_hub.commits(repository, revision, stop);
    for (const auto& commit : commits) {
        if (commit == newest.commit) continue;
        auto older = co_await m_hub.list(repository, commit, stop);
        if (choose(older)) co_return older;
    }
    // Reached only after choose() has failed for the newest commit, so the pointer is set. Models
    // outside the manifest do not get here, as wanted() makes no demands on them.
    std::rethrow_exception(difference);
}

// The hub's files that the model needs. Throws when one is missing or has another digest.
std::vector<HubClient::File> GatedHubDownloader::wanted(const std::vector<HubClient::File>& files,
                                                        const Request& request) const {
    std::vector<HubClient::File> wanted;
    const auto* entry = m_manifest.entry(request.id);
    if (!entry) {
        std::ranges::copy_if(files, std::back_inserter(wanted), [&](const HubClient::File& file) {
            return request.matching.empty()
                   || std::ranges::any_of(request.matching, [&](const QString& pattern) {
                          return HubCache::matches(file.name, pattern);
                      });
        });
        return wanted;
    }
    using Kind = VerificationError::Kind;
    for (const auto& needed : entry->files) {
        // The needed name may contain "*"; the first file that fits is taken.
        auto file = std::ranges::find_if(
            files, [&](const HubClient::File& file) { return HubCache::matches(file.name, needed.name); });
        if (file == files.end()) throw VerificationError(Kind::missingFile, request.id, needed.name);
        // Digests are compared only where both sides have one. The hub gives none for small files,
        // so these pass here.
        if (!needed.sha256.isEmpty() && !file->sha256.isEmpty() && needed.sha256 != file->sha256) {
            throw VerificationError(Kind::checksumMismatch, request.id, file->name, needed.sha256,
                                    file->sha256);
        }
        wanted.push_back(*file);
    }
    return wanted;
}

std::optional<QString> GatedHubDownloader::folderOf(const QString& id, const QString& revision) const {
    const auto repository = m_manifest.repository(id);
    auto isOurs = [&](const QString& folder) { return isWhole(folder, id); };
    auto folder = cache().snapshot(repository, revision);
    // Another program may have moved "main" to a version that is not ours, so for a known model
    // any snapshot with the right files will do. Other models get the revision's folder unchecked,
    // or nothing.
    if (!m_manifest.entry(id) || (folder && isOurs(*folder))) return folder;
    auto snapshots = cache().snapshots(repository);
    auto other = std::ranges::find_if(snapshots, isOurs);
    if (other == snapshots.end()) return {};
    return *other;
}

std::optional<HubClient::Snapshot> GatedHubDownloader::onDisk(const Request& request,
                                                              const QString& revision) const {
    auto folder = folderOf(request.id, revision);
    if (!folder) return {};
    bool complete = isWhole(*folder, request.id);
    if (!m_manifest.entry(request.id) && !request.matching.empty()) {
        auto names = HubCache::filesIn(*folder);
        // Each pattern needs at least one file: with "*.json" and "*.safetensors", a folder that
        // holds only config.json is not complete.
        complete = std::ranges::all_of(request.matching, [&](const QString& pattern) {
            return std::ranges::any_of(names,
                                       [&](const QString& name) { return HubCache::matches(name, pattern); });
        });
    }
    if (!complete) return {};
    return HubClient::Snapshot{*folder, {}};
}

bool GatedHubDownloader::isCached(const QString& id) const {
    if (const auto* entry = m_manifest.entry(id)) return folderOf(id, entry->revision).has_value();
    return std::ranges::any_of(cache().snapshots(id),
                               [&](const QString& folder) { return isWhole(folder, id); });
}

qint64 GatedHubDownloader::begunBytes(const QString& id) const {
    const auto* entry = m_manifest.entry(id);
    qint64 bytes = 0;
    // An unknown model gives an empty list, so the null entry is never used and the result is 0.
    // Files that do not exist have size 0, and finished blobs count as well as partial ones: 2 GB
    // finished and 0.5 GB begun make 2.5 GB.
    for (const auto& file : entry ? entry->files : std::vector<ModelManifest::File>()) {
        // The cache names large files by their digests.
        auto blob = cache().repositoryFolder(entry->repository) + "/blobs/" + file.sha256;
        if (!file.sha256.isEmpty())
            bytes += QFileInfo(blob).size() + QFileInfo(ResumableDownloader::incompletePath(blob)).size();
    }
    return bytes;
}

} // namespace orvane
