// Gets a model's files from the hub's cache or, if the gate allows it, the network. Always verifies them. Main thread.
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
        // Absent or "main": the revision in the manifest.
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
    // Whether the whole model is on the disk. Reads names only: files are hashed when the model is loaded, and a file
    // that fails the check counts as missing from then on.
    bool isCached(const QString& id) const;
    // How much an earlier attempt has left on the disk. The next one resumes from there.
    qint64 begunBytes(const QString& id) const;
    // Call this when the model writes nonsense: its files are then hashed again before the next load.
    void distrust(const QString& id);

    bool isDownloading() const { return !m_running.empty(); }
    // Stops every running download, and returns when none writes any more.
    Task<> stopDownloads();
    void stopDownload(const QString& id);

    const HubCache& cache() const { return m_hub.cache(); }
    const ModelManifest& manifest() const { return m_manifest; }

private:
    Task<ModelFiles> downloadNow(Request request, std::stop_token stop);
    // Over the network; nothing when the gate refuses.
    Task<std::optional<HubClient::Snapshot>> fetch(Request request, QString revision, QString purpose,
                                                   std::stop_token stop);
    // The model's files on the hub. If the revision now holds another version, the last commit that has our files.
    Task<HubClient::Listing> listed(Request request, QString revision, std::stop_token stop);
    // The same for the cache, which other programs update.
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
