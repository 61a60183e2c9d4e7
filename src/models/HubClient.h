// Fetches snapshots of model repositories into the hub's cache, and resumes what broke off. Asks nobody for
// leave: callers go through GatedHubDownloader. Main thread.
#pragma once

#include "base/Task.h"
#include "models/HubCache.h"

#include <QUrl>

#include <functional>

namespace orvane {

struct DownloadProgress {
    // Bytes of all files together, those from earlier attempts included.
    qint64 received = 0;
    std::optional<qint64> total;
};

class HubClient {
public:
    // HF_ENDPOINT, else the public hub.
    static QUrl standardEndpoint();

    explicit HubClient(HubCache cache, QUrl endpoint = standardEndpoint());
    ~HubClient();

    const HubCache& cache() const { return m_cache; }

private:
    HubCache m_cache;
    QUrl m_endpoint;
};

} // namespace orvane
