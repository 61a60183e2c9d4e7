// How model files reach the disk: from the hub's cache where they are there already, else over the network if
// the gate allows it, and never unverified. Main thread.
//
//     QString folder = co_await downloader.download({.id = catalogue.text(), .progress = show}, stop);
//     ModelFiles files = ModelFiles::in(folder);
#pragma once

#include "base/Clock.h"
#include "base/Worker.h"
#include "foundation/NetworkGate.h"
#include "models/HubClient.h"
#include "models/ModelManifest.h"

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

    GatedHubDownloader(NetworkGate gate, HubClient& hub, Clock& clock,
                       const ModelManifest& manifest = ModelManifest::standard());

    // The folder of the verified snapshot. Sealing the assistant ends a running download with AirGapError.
    Task<QString> download(Request request, std::stop_token stop = {});
    // Whether the whole model is on the disk. Reads names only.
    bool isCached(const QString& id) const;

    // Ends every running download and returns when none writes any more.
    Task<> stopDownloads();

    const HubCache& cache() const { return m_hub.cache(); }
    const ModelManifest& manifest() const { return m_manifest; }

private:
    NetworkGate m_gate;
    HubClient& m_hub;
    Clock& m_clock;
    const ModelManifest& m_manifest;
    Worker m_verifying{"models"};
};

} // namespace orvane
