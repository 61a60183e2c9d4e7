// Keeps what the model has read of the last prompts, so that the next one is read only from where it differs: system
// text, tools and earlier turns stay the same from step to step. System texts are also kept on the disk. On the
// provider's worker.
#pragma once

#include "inference/KeptBeginnings.h"

#include <algorithm>

namespace orvane {

class PromptPrefix {
public:
    using Slot = GenerateRequest::PrefixSlot;
    struct Read {
        // Holds the whole prompt, ready for the reply.
        ModelCache& cache;
        // How many of its tokens did not have to be read again.
        int reused = 0;
    };

    // `folder` is for the system texts; empty when none are to be kept there.
    explicit PromptPrefix(LanguageModel& model, const QString& folder = {})
        : m_model(model), m_onDisk(folder, folder.isEmpty() ? QByteArray() : model.stateKey()) {}

    // Has the model read the prompt, which must fit into its memory. Continues from the most similar earlier prompt of
    // the slot; if none is similar, they all stay as they are. `guess` is what the reply may begin with.
    Read read(Slot slot, ModelPrompt prompt, const std::stop_token& stop, const std::vector<int>& guess = {});
    // Whether the disk holds the prompt's system text, or nearly all of it.
    bool isOnDisk(const ModelPrompt& prompt) const;
    bool hasDisk() const { return m_onDisk.isOpen(); }
    // Whether an earlier prompt of the slot is in memory.
    bool holds(Slot slot) const {
        return std::ranges::any_of(m_kept, [=](const Kept& kept) { return kept.slot == slot; });
    }
    // A new empty cache for a single use.
    ModelCache& emptyCache() { return *add(Slot::none).cache; }

    // Drops earlier prompts until the cache has room for `tokens` more. False when that is not enough.
    bool makeRoom(const ModelCache& cache, int tokens);
    void clear() { m_kept.clear(); }
    bool isEmpty() const { return m_kept.empty(); }

private:
    struct Kept {
        Slot slot;
        std::unique_ptr<ModelCache> cache;
    };
    Kept& add(Slot slot);
    // Drops the caches that no later prompt continues from.
    void dropFinished();

    LanguageModel& m_model;
    KeptBeginnings m_onDisk;
    // The most recently used is last.
    std::vector<Kept> m_kept;
};

} // namespace orvane
