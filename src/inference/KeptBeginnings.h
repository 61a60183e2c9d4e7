// What a model has read of the beginnings that its prompts share, on the disk: loading it takes a moment, reading it
// again half a minute on a computer without a graphics processor. On the provider's worker.
//
//     if (kept.longest(prompt) > reused) kept.load(prompt, cache);
#pragma once

#include "base/Worker.h"
#include "inference/ModelRuntime.h"

namespace orvane {

class KeptBeginnings {
public:
    // All models share the folder. `model` is its state key; without one nothing is kept.
    KeptBeginnings(QString folder, QByteArray model);

    bool isOpen() const { return !m_model.isEmpty(); }
    // How many tokens of the prompt the longest fitting one holds.
    int longest(std::span<const int> prompt) const;
    // Has the cache know it. When the file is damaged, it is gone afterwards, and the cache may be empty.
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
