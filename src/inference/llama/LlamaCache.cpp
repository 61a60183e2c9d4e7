#include "inference/llama/LlamaCache.h"

#include "inference/llama/RuntimeLog.h"

#include <algorithm>

namespace orvane {

static int takeSequence(SharedMemory& shared) {
    auto free = std::ranges::find(shared.taken, false);
    *free = true;
    return int(free - shared.taken);
}

LlamaCache::LlamaCache(std::shared_ptr<SharedMemory> shared, const llama_model* model)
    : m_shared(std::move(shared)),
      m_sequence(takeSequence(*m_shared)),
      m_vocabularySize(size_t(llama_vocab_n_tokens(llama_model_get_vocab(model)))),
      m_window(llama_model_n_swa(model)),
      m_hasRunningState(llama_model_is_recurrent(model) || llama_model_is_hybrid(model)) {}

LlamaCache::~LlamaCache() {
    llama_memory_seq_rm(m_shared->sequences(), m_sequence, -1, -1);
    m_shared->taken[m_sequence] = false;
}

std::span<const float> LlamaCache::logits() const {
    return {llama_get_logits_ith(m_shared->context.get(), -1), m_vocabularySize};
}

// Reading

void LlamaCache::read(std::span<const int> tokens, const std::stop_token& stop,
                      std::span<const int> partings) {
    if (!m_hasRunningState && m_window == 0) partings = {};
    while (!tokens.empty()) {
        throwIfStopped(stop);
        auto count = std::min<size_t>(SharedMemory::batchSize, tokens.size());
        auto parting = std::ranges::upper_bound(partings, int(m_tokens.size()));
        if (parting != partings.end()) count = std::min(count, size_t(*parting) - m_tokens.size());
        readBatch(tokens.first(count), count == tokens.size(), stop);
        tokens = tokens.subspan(count);
        bool isParting = parting != partings.end() && *parting == int(m_tokens.size());
        // Also on the way, so that a stop in a long prompt does not cost all that was read of it.
        if (isParting || (m_hasRunningState && !tokens.empty())) mark(isParting);
    }
}

void LlamaCache::readBatch(std::span<const int> tokens, bool last, const std::stop_token& stop) {
    auto& batch = m_shared->batch;
    batch.n_tokens = int(tokens.size());
    for (int i = 0; i < batch.n_tokens; ++i) {
        batch.token[i] = tokens[size_t(i)];
        batch.pos[i] = m_position + i;
        batch.n_seq_id[i] = 1;
        batch.seq_id[i][0] = m_sequence;
        batch.logits[i] = last && i + 1 == batch.n_tokens;
    }
    int result = m_shared->read(stop, [&](llama_context* context) { return llama_decode(context, batch); });
    if (result != 0) {
        // Some of the batch may have been read, and a running state is then between two places.
        goBackTo(int(m_tokens.size()));
        RuntimeLog::throwFailure(
            result == 1 ? "The model has read as much as it can." : "The model could not go on.", stop);
    }
    m_tokens.insert(m_tokens.end(), tokens.begin(), tokens.end());
    m_position += batch.n_tokens;
}

void LlamaCache::readPicture(Eyes& eyes, const mtmd_input_chunk* piece, const std::stop_token& stop) {
    throwIfStopped(stop);
    int result = m_shared->read(stop, [&](llama_context* context) {
        return eyes.read(piece, context, m_sequence, m_position, stop);
    });
    if (result != 0) RuntimeLog::throwFailure("The model could not read the picture.", stop);
}

// Going back

int LlamaCache::cutTo(int count) {
    if (count < int(m_tokens.size())) goBackTo(count);
    return int(m_tokens.size());
}

void LlamaCache::goBackTo(int place) {
    // What the model must still know to go on from there; it may have let go of that.
    int needed = std::max(0, place - std::max(m_window - 1, 1));
    if (place > 0 && llama_memory_seq_pos_min(m_shared->sequences(), m_sequence) > needed)
        place = restoreMark(place);
    llama_memory_seq_rm(m_shared->sequences(), m_sequence, place, -1);
    m_tokens.resize(size_t(place));
    m_position = place;
    std::erase_if(m_marks, [&](const Mark& mark) { return mark.place > place; });
}

void LlamaCache::mark(bool isParting) {
    // The first two partings are where other conversations begin, the last mark is where this one goes on.
    if (m_marks.size() == 3 || (!m_marks.empty() && !m_marks.back().isParting)) m_marks.pop_back();
    auto context = m_shared->context.get();
    std::vector<uint8_t> state(
        llama_state_seq_get_size_ext(context, m_sequence, LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY));
    llama_state_seq_get_data_ext(context, state.data(), state.size(), m_sequence,
                                 LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY);
    m_marks.push_back({int(m_tokens.size()), isParting, std::move(state)});
}

int LlamaCache::restoreMark(int latest) {
    auto mark = std::find_if(m_marks.rbegin(), m_marks.rend(),
                             [&](const Mark& mark) { return mark.place <= latest; });
    if (mark == m_marks.rend()) return 0;
    size_t read =
        llama_state_seq_set_data_ext(m_shared->context.get(), mark->state.data(), mark->state.size(),
                                     m_sequence, LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY);
    return read > 0 ? mark->place : 0;
}

} // namespace orvane
