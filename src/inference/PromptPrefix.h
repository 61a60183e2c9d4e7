// What the model has read of the last prompts, kept so that the next one is read only from where it differs: the
// system text, the tools and the earlier turns are the same from step to step. Of system texts the disk remembers more.
// On the provider's worker.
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

    // Has the model read the prompt, which must fit into its memory, going on from an earlier prompt of the slot that begins alike. One that no
    // earlier prompt resembles leaves them as they are. `guess` is what the reply may begin with.
    Read read(Slot slot, ModelPrompt prompt, const std::stop_token& stop, const std::vector<int>& guess = {});
    // Whether the disk holds the prompt's system text, or nearly all of it.
    bool isOnDisk(const ModelPrompt& prompt) const;
    bool hasDisk() const { return m_onDisk.isOpen(); }
    // Whether an earlier prompt of the slot is in memory.
    bool holds(Slot slot) const {
        return std::ranges::any_of(m_kept, [=](const Kept& kept) { return kept.slot == slot; });
    }
    // An empty cache, for this one time.
    ModelCache& emptyCache() { return *add(Slot::none).cache; }

    // Gives up earlier prompts until a cache can go on by so many tokens. False when that is not enough.
    bool makeRoom(const ModelCache& cache, int tokens);
    void clear() { m_kept.clear(); }
    bool isEmpty() const { return m_kept.empty(); }

private:
    struct Kept {
        Slot slot;
        std::unique_ptr<ModelCache> cache;
    };
    Kept& add(Slot slot);
    // What no later prompt goes on from.
    void dropFinished();

    LanguageModel& m_model;
    KeptBeginnings m_onDisk;
    // The one used last stands last.
    std::vector<Kept> m_kept;
};

} // namespace orvane
