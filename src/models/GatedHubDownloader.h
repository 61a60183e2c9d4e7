// How model files reach the disk: from the hub's cache where they are there already, else over the network if
// the gate allows it, and never unverified. Main thread.
//
//     GatedHubDownloader::Request request{.id = catalogue.text(), .progress = show};
//     ModelFiles files = co_await downloader.download(request, stop);
//     runtime.load(files.weights);
#pragma once

#include "base/Signal.h"
#include "foundation/NetworkGate.h"
#include "models/HubClient.h"
#include "models/ModelManifest.h"

#include <list>

namespace orvane {

class GatedHubDownloader {
public:
    struct Request {
        QString id;
        // Absent or "main": the manifest's.
        std::optional<QString> revision;
        // File names with "*", for models that the manifest does not know; empty for every file.
        std::vector<QString> matching;
        // Ask the hub for newer files even when there are some on the disk.
        bool useLatest = false;
        std::function<void(const DownloadProgress&)> progress;
    };
    class DownloadError : public Error {
    public:
        explicit DownloadError(const QString& id) : Error("models", 0, "Not a repository id: " + id) {}
    };

    GatedHubDownloader(NetworkGate gate, HubClient& hub, Clock& clock,
                       const ModelManifest& manifest = ModelManifest::standard());

    // The verified files. Sealing the assistant ends a running download with an AirGapError.
    Task<ModelFiles> download(Request request, std::stop_token stop = {});
    // Whether the whole model is on the disk, as far as is known: it is hashed when it is loaded, and what fails that check
    // is missing from then on. Reads names only.
    bool isCached(const QString& id) const;
    // What an earlier attempt has left of it, with which the next one goes on.
    qint64 begunBytes(const QString& id) const;
    // The model writes nonsense: its files are hashed again before it is next loaded.
    void distrust(const QString& id);

    bool isDownloading() const { return !m_running.empty(); }
    // Stops every running download, and returns when none writes any more.
    Task<> stopDownloads();
    // Stops that of one model, which nobody waits for any longer.
    void stopDownload(const QString& id);

    const HubCache& cache() const { return m_hub.cache(); }
    const ModelManifest& manifest() const { return m_manifest; }

private:
    Task<ModelFiles> downloadNow(Request request, std::stop_token stop);
    // Over the network; nothing when the gate refuses.
    Task<std::optional<HubClient::Snapshot>> fetch(Request request, QString revision, QString purpose,
                                                   std::stop_token stop);
    // What the hub has of it. When another version stands at the revision by now, the last one with our files.
    Task<HubClient::Listing> listed(Request request, QString revision, std::stop_token stop);
    // The same in the cache, which other programs refresh.
    std::optional<QString> folderOf(const QString& id, const QString& revision) const;
    bool isWhole(const QString& folder, const QString& id) const {
        return m_manifest.isComplete(folder, id) && !m_manifest.holdsOthers(folder, id);
    }
    static void setAside(const QString& folder, const VerificationError& error);
    std::optional<HubClient::Snapshot> onDisk(const Request& request, const QString& revision) const;
    std::vector<HubClient::File> wanted(const std::vector<HubClient::File>& files,
                                        const Request& request) const;

    NetworkGate m_gate;
    HubClient& m_hub;
    Clock& m_clock;
    const ModelManifest& m_manifest;
    Worker m_verifying{"models"};
    struct Running {
        QString id;
        std::stop_source stop;
    };
    std::list<Running> m_running;
    Signal<> m_ended;
};

} // namespace orvane
