// Fetches files of repositories on the hub into its cache and resumes broken downloads. It does not ask the network
// gate, so callers go through GatedHubDownloader. Main thread.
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
        // The revision asked for: "main", or the commit itself.
        QString revision;
        QString commit;
        std::vector<File> files;
        // The model of ours that needs the files.
        QString model = {};
    };
    struct Snapshot {
        QString folder;
        // SHA-256 by name, of the files that were fetched this time.
        std::map<QString, QString> hashed;
    };

    // HF_ENDPOINT, else the public hub.
    static QUrl standardEndpoint();

    HubClient(HubCache cache, Clock& clock, QUrl endpoint = standardEndpoint());

    const HubCache& cache() const { return m_cache; }

    // Leaves out files whose names would lead out of the cache.
    Task<Listing> list(QString repository, QString revision, std::stop_token stop = {});
    // The commits that led to a revision, the newest first; at most some hundred.
    Task<std::vector<QString>> commits(QString repository, QString revision, std::stop_token stop = {});
    // Fetches the listing's files that the cache lacks. Retries as long as the attempts bring data.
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
