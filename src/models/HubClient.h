// Fetches files of repositories on the hub into its cache, and resumes what broke off. Asks nobody for leave:
// callers go through GatedHubDownloader. Main thread.
#pragma once

#include "base/JsonValue.h"
#include "models/HubCache.h"
#include "models/ResumableDownloader.h"

namespace orvane {

class HubClient {
public:
    struct File {
        QString name;
        qint64 size = 0;
        // Known for large files.
        QString sha256;
        // The name of its contents in the cache.
        QString blob;
    };
    // A repository as it is at one commit.
    struct Listing {
        QString repository;
        // What was asked for: "main", or the commit itself.
        QString revision;
        QString commit;
        std::vector<File> files;
        // For which of our models they are fetched.
        QString model = {};
    };
    struct Snapshot {
        QString folder;
        // SHA-256 by name, of those files that were fetched now.
        std::map<QString, QString> hashed;
    };

    // HF_ENDPOINT, else the public hub.
    static QUrl standardEndpoint();

    HubClient(HubCache cache, Clock& clock, QUrl endpoint = standardEndpoint());

    const HubCache& cache() const { return m_cache; }

    // Files with names that would lead out of the cache are left out.
    Task<Listing> list(QString repository, QString revision, std::stop_token stop = {});
    // The commits that led to a revision, the newest first; at most some hundred.
    Task<std::vector<QString>> commits(QString repository, QString revision, std::stop_token stop = {});
    // Fetches those of the listing's files that the cache lacks. Goes on after a broken connection as long as
    // each attempt brings something.
    Task<Snapshot> fetch(Listing listing, std::function<void(const DownloadProgress&)> progress,
                         std::stop_token stop = {});

private:
    Task<JsonValue> ask(QString path, QString query, std::stop_token stop);
    Task<QString> fetchBlob(const Listing& listing, const File& file,
                            std::function<void(const DownloadProgress&)> progress, std::stop_token stop);

    HubCache m_cache;
    Clock& m_clock;
    QUrl m_endpoint;
    QNetworkAccessManager m_network;
    ResumableDownloader m_downloader;
};

} // namespace orvane
