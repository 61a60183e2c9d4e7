/*
 * Asks the hub what a repository holds and brings missing files into the shared cache. list()
 * gives the files of one commit, and fetch() goes through them in turn: fetchBlob() puts the
 * contents into blobs/, then a link below snapshots/ gives them their name. The ref is written
 * last, so it does not point to a commit whose files are still on their way. OwnFiles is told
 * along the way which model the files are for.
 */
#include "models/HubClient.h"

#include "base/Descriptor.h"
#include "base/Files.h"
#include "base/JsonValue.h"
#include "foundation/HttpReply.h"
#include "models/OwnFiles.h"

#include <QFile>
#include <QFileInfo>

#include <fcntl.h>
#include <sys/file.h>

namespace orvane {

QUrl HubClient::standardEndpoint() { return qEnvironmentVariable("HF_ENDPOINT", "https://huggingface.co"); }

HubClient::HubClient(HubCache cache, Clock& clock, QUrl endpoint)
    : m_cache(std::move(cache)), m_clock(clock), m_endpoint(std::move(endpoint)), m_downloader(clock) {}

// Appends to the endpoint's own path instead of replacing it: "/hub/" and "/api/models/x" give
// "/hub/api/models/x".
static QUrl below(const QUrl& endpoint, const QString& path) {
    QUrl url = endpoint.adjusted(QUrl::StripTrailingSlash);
    url.setPath(url.path() + path);
    return url;
}

// Null when the hub does not know the path.
Task<JsonValue> HubClient::ask(QString path, QString query, std::stop_token stop) {
    QUrl url = below(m_endpoint, "/api/models/" + path);
    url.setQuery(query);
    QNetworkRequest request(url);
    request.setTransferTimeout(60'000);
    HttpReply reply(m_network.get(request));
    // Looked at before throwNetworkError(), so that these two come back as null and not as an
    // error.
    co_await reply.finished(stop);
    // The hub does not say whether a repository is missing or private.
    if (reply.status() == 404 || reply.status() == 401) co_return JsonValue();
    reply.throwNetworkError();
    // An answer that is not JSON becomes an empty object, not null, so list() can tell an
    // unreadable answer from a missing repository.
    co_return JsonValue::parse(reply->readAll()).value_or(JsonObject());
}

Task<std::vector<QString>> HubClient::commits(QString repository, QString revision, std::stop_token stop) {
    std::vector<QString> commits;
    // Five pages of 50 make at most 250 commits. An empty page or an unknown path ends the loop
    // early.
    for (int page = 0; page < 5; ++page) {
        auto answer =
            co_await ask(repository + "/commits/" + revision, "limit=50&p=" + QString::number(page), stop);
        const auto* entries = answer.array();
        if (!entries || entries->empty()) break;
        for (const auto& entry : *entries) {
            auto commit = entry["id"].stringValue().value_or("");
            if (HubCache::isPlainName(commit)) commits.push_back(commit);
        }
    }
    co_return commits;
}

Task<HubClient::Listing> HubClient::list(QString repository, QString revision, std::stop_token stop) {
    // With "blobs" the hub also sends sizes and digests.
    auto answer = co_await ask(repository + "/revision/" + revision, "blobs=true", stop);
    if (answer.isNull())
        throw Error("models", 404, "The hub has no repository " + repository + " at " + revision + ".");
    Listing listing{repository, revision, answer["sha"].stringValue().value_or(""), {}};
    const auto* files = answer["siblings"].array();
    const Error unreadable("models", 0, "The hub's answer for " + repository + " cannot be read.");
    // The commit becomes the name of a folder, so it must be a plain name.
    if (!HubCache::isPlainName(listing.commit) || !files) throw unreadable;
    for (const auto& entry : *files) {
        File file{.name = entry["rfilename"].stringValue().value_or(""),
                  .sha256 = entry["lfs"]["sha256"].stringValue().value_or("")};
        // An odd name costs only that file. A missing size or blob name below fails the whole
        // listing, as the file could then be neither measured nor stored.
        if (!HubCache::isPlainName(file.name)) continue;
        auto size = entry["size"].intValue();
        file.blob = file.sha256.isEmpty() ? entry["blobId"].stringValue().value_or("") : file.sha256;
        if (!size || !HubCache::isPlainName(file.blob)) throw unreadable;
        file.size = *size;
        listing.files.push_back(std::move(file));
    }
    co_return listing;
}

Task<HubClient::Snapshot> HubClient::fetch(Listing listing,
                                           std::function<void(const DownloadProgress&)> progress,
                                           std::stop_token stop) {
    const auto repository = m_cache.repositoryFolder(listing.repository);
    Snapshot snapshot{repository + "/snapshots/" + listing.commit, {}};
    qint64 total = 0, before = 0;
    // Files that are already in the cache count too, and "before" grows past them below. With 3 GB
    // cached and 1 GB to fetch, progress starts at 3 of 4 GB.
    for (const auto& file : listing.files) total += file.size;

    OwnFiles own(repository);
    for (const auto& file : listing.files) {
        const auto blob = "blobs/" + file.blob;
        if (!QFileInfo::exists(repository + "/" + blob)) {
            // A partial file that was there before belongs to another program.
            bool isNew = own.holds(blob)
                         || !QFileInfo::exists(ResumableDownloader::incompletePath(repository + "/" + blob));
            auto note = [&] {
                if (isNew) own.add(blob, listing.model);
            };
            // Note the file at once, as the computer may be switched off during the download.
            auto report = [&](const DownloadProgress& part) {
                note();
                if (progress) progress({before + part.received, total, part.bytesPerSecond});
            };
            // Notes the file even when the fetch throws or is stopped before its first report, as
            // a partial file may remain.
            struct AtEnd {
                std::function<void()> act;
                ~AtEnd() { act(); }
            } atEnd{note};
            snapshot.hashed[file.name] = co_await fetchBlob(listing, file, report, stop);
        }
        own.share(blob, listing.model);
        before += file.size;
        // The snapshot is a folder of links, so that revisions share what they have in common.
        const auto name = "snapshots/" + listing.commit + "/" + file.name, link = repository + "/" + name;
        // The link may be there from an earlier fetch. One that leads elsewhere, or nowhere, is
        // removed and made anew, since QFile::link() does not replace an existing file.
        if (QFileInfo(link).canonicalFilePath() == QFileInfo(repository + "/" + blob).canonicalFilePath()) {
            own.share(name, listing.model);
            continue;
        }
        Files::makeFolder(QFileInfo(link).absolutePath());
        Files::remove(link);
        // The target is relative to the link's folder: two steps up from snapshots/COMMIT, and one
        // more for each slash in the name. For "onnx/model.bin" this gives "../../../blobs/" and
        // the blob's name.
        if (!QFile::link("../../" + QString("../").repeated(file.name.count('/')) + blob, link)) {
            throw Error::fromErrno("Could not create " + link);
        }
        own.add(name, listing.model);
    }
    const auto ref = "refs/" + listing.revision;
    // A commit needs no ref to itself, and a ref that is already right is not written again.
    // Whether it is new must be asked before the write, after which it exists in any case.
    if (listing.revision != listing.commit
        && Files::read(repository + "/" + ref) != listing.commit.toUtf8()) {
        bool isNew = own.holds(ref) || !QFileInfo::exists(repository + "/" + ref);
        Files::write(repository + "/" + ref, listing.commit.toUtf8());
        if (isNew) own.add(ref, listing.model);
    }
    co_return snapshot;
}

Task<QString> HubClient::fetchBlob(const Listing& listing, const File& file,
                                   std::function<void(const DownloadProgress&)> progress,
                                   std::stop_token stop) {
    const auto repository = m_cache.repositoryFolder(listing.repository);
    const auto destination = repository + "/blobs/" + file.blob;

    // Other programs fetch into this cache too. These locks keep them off each other's files.
    const auto lockPath =
        m_cache.root + "/.locks/" + QFileInfo(repository).fileName() + "/" + file.blob + ".lock";
    Files::makeFolder(QFileInfo(lockPath).absolutePath());
    Descriptor lock(::open(QFile::encodeName(lockPath), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    // Tries once a second instead of blocking in flock(), so the main thread stays free and the
    // wait can be stopped. If the lock file cannot be opened, the download goes on without a lock.
    while (lock.fd >= 0 && ::flock(lock.fd, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        co_await m_clock.sleep(1s, stop);
    }
    // The new file needs the space.
    Files::removeSetAside(destination);

    // The address names the commit, not the revision, so all files belong to one version even if
    // "main" moves meanwhile.
    ResumableDownloader::Request request{
        .source =
            below(m_endpoint, "/" + listing.repository + "/resolve/" + listing.commit + "/" + file.name),
        .destination = destination,
        .expectedSize = file.size,
        .expectedSha256 = file.sha256,
        .onProgress = std::move(progress),
    };
    auto arrived = [&] { return QFileInfo(ResumableDownloader::incompletePath(destination)).size(); };
    const qint64 atFirst = arrived();
    for (int fruitless = 0;;) {
        qint64 before = arrived();
        std::exception_ptr broken;
        try {
            co_return co_await m_downloader.download(request, stop);
        } catch (const Error& error) {
            // Only network errors are worth another attempt.
            if (error.domain != "network") throw;
            // Kept for later, because a coroutine cannot wait inside a catch block.
            broken = std::current_exception();
        }
        // Any new data sets the count back to 0, and the next wait is 1 s. Without data the waits
        // are 2 and 4 s and the third failure is final. Once this call has received something,
        // they are 2, 4, 8, 16 and 32 s, about a minute, and the sixth is final.
        fruitless = arrived() > before ? 0 : fruitless + 1;
        // Report soon that the computer is offline. After some data, it may only have slept and need a minute.
        if (fruitless == (arrived() > atFirst ? 6 : 3)) std::rethrow_exception(broken);
        co_await m_clock.sleep(1s * (1 << fruitless), stop);
    }
}

} // namespace orvane
