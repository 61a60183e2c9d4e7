// What a model of llama.cpp has read: one sequence in the memory that all its caches share.
#pragma once

#include "inference/llama/Eyes.h"
#include "inference/llama/SharedMemory.h"

namespace orvane {

class LlamaCache : public ModelCache {
public:
    // Takes a free sequence; there must be one.
    LlamaCache(std::shared_ptr<SharedMemory> shared, const llama_model* model);
    ~LlamaCache() override;

    const std::vector<int>& tokens() const override { return m_tokens; }
    void read(std::span<const int> tokens, const std::stop_token& stop,
              std::span<const int> partings) override;
    std::span<const float> logits() const override;
    int cutTo(int count) override;

    // Reads a piece of a picture, which has no place in `tokens`: there is no way back to before it.
    void readPicture(Eyes& eyes, const mtmd_input_chunk* piece, const std::stop_token& stop);

private:
    // What the model knew at one place, where it cannot go back by forgetting what came later.
    struct Mark {
        int place;
        bool isParting;
        std::vector<uint8_t> state;
    };

    void readBatch(std::span<const int> tokens, bool last, const std::stop_token& stop);
    void mark(bool isParting);
    // Or further, to a mark, when the model cannot go back there.
    void goBackTo(int place);
    // The last one that is not behind `latest`; gives its place, or 0 when there is none.
    int restoreMark(int latest);

    const std::shared_ptr<SharedMemory> m_shared;
    const int m_sequence;
    const size_t m_vocabularySize;
    // How far back the layers with a sliding window see; 0 when all see everything.
    const int m_window;
    // Some layers do not look back at all: they know what they have made of everything so far.
    const bool m_hasRunningState;
    std::vector<int> m_tokens;
    // The same as the number of tokens, but for pictures.
    llama_pos m_position = 0;
    std::vector<Mark> m_marks;
};

} // namespace orvane
