// A model on a small hub, and all that fetches it.
#pragma once

#include "SmallHub.h"

#include "base/Files.h"
#include "foundation/UserFacingError.h"
#include "models/GatedHubDownloader.h"
#include "models/ModelCatalogue.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDir>
#include <QFileInfo>

#include <gtest/gtest.h>

namespace orvane {

// Members use those above them: client needs cache, clock and the address of hub, so their order
// matters. Tests change hub or sealed between calls, and the same downloader meets the new state.
struct DownloadTest : testing::Test {
    TemporaryFolder folder;
    ManualClock clock;
    SmallHub hub;
    HubCache cache{folder.path("hub")};
    HubClient client{cache, clock, hub.url()};
    bool sealed = false;
    std::vector<QString> purposes;
    NetworkGate gate{[this](QString purpose) { return permits(purpose); }};
    const QString id = ModelCatalogue::compactText().id;
    std::optional<ModelManifest> manifest;
    std::optional<GatedHubDownloader> downloader;
    std::vector<DownloadProgress> progress;

    // Notes the purpose before it answers, so a test can tell that the gate was asked even where
    // it refused.
    Task<bool> permits(QString purpose) {
        purposes.push_back(purpose);
        co_return !sealed;
    }

    void SetUp() override {
        hub.files["weights.gguf"] = Crypto::randomBytes(3'000'000);
        hub.files["mmproj-weights.gguf"] = Crypto::randomBytes(5'000);
        hub.files["README.md"] = "not needed";
        // Lets the hub find out whether the bytes it sent have reached the disk, so that a break
        // can leave an exact partial size.
        hub.hasArrived = [this](qint64 length) { return partialSize() >= length; };
        pin({{"weights.gguf", hub.sha256("weights.gguf")}, {"mmproj-*.gguf", ""}});
    }

    // The downloader goes first, since it was built on the manifest that is replaced here. Tests
    // call this again to pin other digests.
    void pin(std::vector<ModelManifest::File> files) {
        downloader.reset();
        manifest.emplace(std::vector<ModelManifest::Entry>{{id, "owner/model", "main", std::move(files)}});
        downloader.emplace(gate, client, clock, *manifest);
    }

    ModelFiles download() {
        auto keep = [this](const DownloadProgress& step) { progress.push_back(step); };
        return await(downloader->download({.id = id, .progress = keep}), clock);
    }

    // What the person would read.
    UserFacingError::Category failure() {
        try {
            download();
        } catch (...) {
            return UserFacingError::classify(std::current_exception());
        }
        ADD_FAILURE() << "the download succeeded";
        return UserFacingError::Category::generic;
    }

    // How much of the weights has reached the disk.
    qint64 partialSize() const { return QFileInfo(blob("weights.gguf") + ".incomplete").size(); }
    // The path follows the digest that the hub gives at the time of the call: once a test changes
    // the contents, it can name another blob.
    QString blob(const QString& file) const {
        return cache.repositoryFolder("owner/model") + "/blobs/" + hub.sha256(file);
    }
};

} // namespace orvane
