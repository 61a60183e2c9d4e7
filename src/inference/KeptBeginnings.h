// Keeps on the disk what a model has read of the beginnings that its prompts share. Loading takes a moment; reading
// them again takes half a minute without a graphics processor. On the provider's worker.
//
//     if (kept.longest(prompt) > reused) kept.load(prompt, cache);
#pragma once

#include "base/Worker.h"
#include "inference/ModelRuntime.h"

namespace orvane {

class KeptBeginnings {
public:
    // All models share the folder. `model` is the model's state key; if it is empty, nothing is kept.
    KeptBeginnings(QString folder, QByteArray model);

    bool isOpen() const { return !m_model.isEmpty(); }
    // The length in tokens of the longest kept beginning of the prompt.
    int longest(std::span<const int> prompt) const;
    // Loads that beginning into the cache. A damaged file is deleted, and the cache may then be empty.
    void load(std::span<const int> prompt, ModelCache& cache);
    // Keeps what the cache has read so far. The file is written later.
    void keep(const ModelCache& cache);

private:
    struct File {
        QString path;
        std::vector<int> tokens;
    };
    std::vector<File>::const_iterator find(std::span<const int> prompt) const;

    const QString m_folder;
    const QByteArray m_model;
    std::vector<File> m_files;
    Worker m_writing{"kept beginnings"};
};

} // namespace orvane
