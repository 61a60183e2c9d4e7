// The tokens that a model of llama.cpp has read: one sequence in the memory that all its caches share.
#pragma once

#include "inference/llama/Eyes.h"
#include "inference/llama/SharedMemory.h"

namespace orvane {

class LlamaCache : public ModelCache {
public:
    // Takes a free sequence; there must be one.
    LlamaCache(std::shared_ptr<SharedMemory> shared, const llama_model* model);
    ~LlamaCache() override;

    // Some layers do not look back at tokens: they keep one state that sums up everything so far.
    static bool hasRunningState(const llama_model* model);

    const std::vector<int>& tokens() const override { return m_tokens; }
    void read(std::span<const int> tokens, const std::stop_token& stop, ReadOptions how) override;
    std::span<const float> logits(int before) const override;
    int cutTo(int count) override;
    void writeState(QByteArray& bytes) const override;
    bool readState(std::vector<int> tokens, QByteArrayView state) override;

    // Reads a piece of a picture, which has no place in `tokens`: there is no way back to before it.
    void readPicture(Eyes& eyes, const mtmd_input_chunk* piece, const std::stop_token& stop);

private:
    // The model's state at one place, for models that cannot go back by forgetting what came later.
    struct Mark {
        int place;
        bool isParting;
        std::vector<uint8_t> state;
    };

    // `wanted`: for how many of the last tokens logits are needed.
    void readBatch(std::span<const int> tokens, int wanted, const std::stop_token& stop);
    void markHere(bool isParting);
    void dropLastMark();
    void fill(Mark& mark);
    // Goes back further, to a mark, when the model cannot return to `place` itself.
    void goBackTo(int place);
    // Restores the last mark that is not behind `latest`. Returns its place, or 0 when there is none.
    int restoreMark(int latest);
    bool restore(const Mark& mark);

    const std::shared_ptr<SharedMemory> m_shared;
    const int m_sequence;
    const size_t m_vocabularySize;
    // How far back the layers with a sliding window see; 0 when all see everything.
    const int m_window;
    const bool m_hasRunningState;
    std::vector<int> m_tokens;
    // Equals the number of tokens unless a picture was read.
    llama_pos m_position = 0;
    std::vector<Mark> m_marks;
    // The memory of a dropped mark, for the next one: allocating it anew takes ten times as long.
    std::vector<uint8_t> m_spare;
    Mark m_beforeGuess{-1, false, {}};
};

} // namespace orvane
