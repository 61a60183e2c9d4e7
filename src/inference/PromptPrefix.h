// What the model has read of the last prompts, kept so that the next one is read only from where it differs: the
// system text, the tools and the earlier turns are the same from step to step. On the provider's worker.
#pragma once

#include "inference/ModelRuntime.h"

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

    explicit PromptPrefix(LanguageModel& model) : m_model(model) {}

    // Has the model read the prompt, going on from an earlier prompt of the slot that begins alike. One that no
    // earlier prompt resembles leaves them as they are.
    Read read(Slot slot, ModelPrompt prompt, int replyTokens, const std::stop_token& stop);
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
    // The one used last stands last.
    std::vector<Kept> m_kept;
};

} // namespace orvane
