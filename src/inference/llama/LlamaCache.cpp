/*
 * Keeps the tokens of one cache in step with what llama.cpp holds for its sequence. Tokens are
 * read in batches, and a batch joins m_tokens only after it has succeeded. Going back drops
 * everything after a place; where the model no longer knows what it needs there, a saved state is
 * restored and the place moves further back. For that, reading leaves marks on its way, in
 * ascending order, and one more state just before a guess. The context is shared, so a cache
 * touches only its own sequence.
 */
#include "inference/llama/LlamaCache.h"

#include "inference/llama/RuntimeLog.h"

#include <algorithm>

namespace orvane {

// After a wrong guess, a model with a running state reads the last batch again. If more known
// tokens than this come before the guess, most of them get earlier batches.
static constexpr size_t mostReadAgain = 64;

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
      m_hasRunningState(hasRunningState(model)) {}

bool LlamaCache::hasRunningState(const llama_model* model) {
    return llama_model_is_recurrent(model) || llama_model_is_hybrid(model);
}

LlamaCache::~LlamaCache() {
    // The sequence must be empty before it counts as free, as the next cache takes it over as it
    // is.
    llama_memory_seq_rm(m_shared->sequences(), m_sequence, -1, -1);
    m_shared->taken[m_sequence] = false;
}

std::span<const float> LlamaCache::logits(int before) const {
    // Negative indices count from the end: a `before` of 0 asks for -1, the last token with
    // logits, and 2 asks for -3. The span points into the context's memory, which the next batch
    // overwrites.
    auto likely = m_shared->call([&] { return llama_get_logits_ith(m_shared->context.get(), -1 - before); });
    return {likely, m_vocabularySize};
}

// Reading

void LlamaCache::read(std::span<const int> tokens, const std::stop_token& stop, ReadOptions how) {
    auto partings = how.partings;
    if (!m_hasRunningState && m_window == 0) partings = {};
    while (!tokens.empty()) {
        throwIfStopped(stop);
        auto count = std::min<size_t>(SharedMemory::batchSize, tokens.size());
        // Only the last batch gives logits, and these judge the guess, so it must hold the whole guess. Models with a
        // running state read that batch again after a wrong guess, so it must be short for them.
        size_t known = tokens.size() - size_t(how.guessed);
        bool isLong = m_hasRunningState && how.guessed > 0 && known > mostReadAgain;
        // The last known token stays with the guess, as its logits judge the first guessed token.
        // With 100 tokens, 4 of them guessed, and a running state, 95 are read first if the batch
        // size allows it; the last batch then holds 1 known and 4 guessed tokens.
        if ((count < tokens.size() || isLong) && count >= known) count = known - 1;
        auto parting = std::ranges::upper_bound(partings, int(m_tokens.size()));
        if (parting != partings.end()) count = std::min(count, size_t(*parting) - m_tokens.size());
        bool isLast = count == tokens.size();
        bool isMarked = m_beforeGuess.place == int(m_tokens.size())
                        || (!m_marks.empty() && m_marks.back().place == int(m_tokens.size()));
        // The copy must be taken before the batch changes the state. A mark at this very place
        // already holds the same state and serves instead.
        if (isLast && how.guessed > 0 && m_hasRunningState && !isMarked) {
            m_beforeGuess.place = int(m_tokens.size());
            fill(m_beforeGuess);
        }
        // A guess of 4 needs logits for 5 tokens: 4 to judge the guess and 1 for what follows it.
        // Batches before the last need none.
        readBatch(tokens.first(count), isLast ? how.guessed + 1 : 0, stop);
        tokens = tokens.subspan(count);
        bool isParting = parting != partings.end() && *parting == int(m_tokens.size());
        // Also mark places on the way, so that a stop in a long prompt does not lose everything read so far.
        if (isParting || (m_hasRunningState && !tokens.empty())) markHere(isParting);
    }
}

void LlamaCache::readBatch(std::span<const int> tokens, int wanted, const std::stop_token& stop) {
    auto& batch = m_shared->batch;
    batch.n_tokens = int(tokens.size());
    for (int i = 0; i < batch.n_tokens; ++i) {
        batch.token[i] = tokens[size_t(i)];
        batch.pos[i] = m_position + i;
        batch.n_seq_id[i] = 1;
        batch.seq_id[i][0] = m_sequence;
        batch.logits[i] = i >= batch.n_tokens - wanted;
    }
    auto start = std::chrono::steady_clock::now();
    int result = m_shared->read(stop, [&](llama_context* context) { return llama_decode(context, batch); });
    if (wanted == batch.n_tokens) m_shared->noteTime(wanted, std::chrono::steady_clock::now() - start);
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
    // The first token that the model must still know to continue from there. It may have forgotten it.
    int needed = std::max(0, place - std::max(m_window - 1, 1));
    // With a window of 512, going back to 1000 needs token 489; if the oldest one kept is 600, a
    // mark must help. Without a window this asks for the token just before `place`, which a
    // running state still stands at only when nothing came after it.
    if (place > 0 && llama_memory_seq_pos_min(m_shared->sequences(), m_sequence) > needed)
        place = restoreMark(place);
    // A mark brings back only part of the state, so later tokens in the other layers must still
    // go.
    llama_memory_seq_rm(m_shared->sequences(), m_sequence, place, -1);
    m_tokens.resize(size_t(place));
    m_position = place;
    while (!m_marks.empty() && m_marks.back().place > place) dropLastMark();
    if (m_beforeGuess.place > place) m_beforeGuess.place = -1;
}

// Partings at 40, 300 and 900 fill the list, and a fourth at 1500 replaces the one at 900. A mark
// that is no parting gives way to whichever comes next.
void LlamaCache::markHere(bool isParting) {
    // Other conversations branch off at the first two partings; this one continues from the last mark.
    if (m_marks.size() == 3 || (!m_marks.empty() && !m_marks.back().isParting)) dropLastMark();
    m_marks.push_back({int(m_tokens.size()), isParting, {}});
    fill(m_marks.back());
}

void LlamaCache::dropLastMark() {
    m_spare = std::move(m_marks.back().state);
    m_marks.pop_back();
}

void LlamaCache::fill(Mark& mark) {
    auto context = m_shared->context.get();
    if (mark.state.empty()) mark.state.swap(m_spare);
    mark.state.resize(llama_state_seq_get_size_ext(context, m_sequence, LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY));
    m_shared->call([&] {
        return llama_state_seq_get_data_ext(context, mark.state.data(), mark.state.size(), m_sequence,
                                            LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY);
    });
}

// With marks at 100 and 500 and the state before a guess at 730, a `latest` of 740 restores 730,
// and 700 restores 500. If restoring fails, the 0 makes goBackTo clear the whole sequence.
int LlamaCache::restoreMark(int latest) {
    auto mark = std::find_if(m_marks.rbegin(), m_marks.rend(),
                             [&](const Mark& mark) { return mark.place <= latest; });
    int place = mark == m_marks.rend() ? 0 : mark->place;
    if (m_beforeGuess.place > place && m_beforeGuess.place <= latest)
        return restore(m_beforeGuess) ? m_beforeGuess.place : 0;
    return place > 0 && restore(*mark) ? place : 0;
}

bool LlamaCache::restore(const Mark& mark) {
    return llama_state_seq_set_data_ext(m_shared->context.get(), mark.state.data(), mark.state.size(),
                                        m_sequence, LLAMA_STATE_SEQ_FLAGS_PARTIAL_ONLY)
           > 0;
}

// States that others keep

void LlamaCache::writeState(QByteArray& bytes) const {
    auto context = m_shared->context.get();
    auto before = bytes.size();
    auto size = llama_state_seq_get_size(context, m_sequence);
    bytes.resize(before + qsizetype(size));
    auto written = llama_state_seq_get_data(context, reinterpret_cast<uint8_t*>(bytes.data() + before), size,
                                            m_sequence);
    bytes.resize(before + qsizetype(written));
}

bool LlamaCache::readState(std::vector<int> tokens, QByteArrayView state) {
    goBackTo(0);
    if (llama_state_seq_set_data(m_shared->context.get(), reinterpret_cast<const uint8_t*>(state.data()),
                                 size_t(state.size()), m_sequence)
        == 0) {
        goBackTo(0);
        return false;
    }
    // These must be the tokens that the state was made from, as their count decides where the next
    // batch continues.
    m_tokens = std::move(tokens);
    m_position = int(m_tokens.size());
    if (m_hasRunningState || m_window > 0) markHere(true);
    // Allocates the memory that the first guess needs.
    if (m_hasRunningState) fill(m_beforeGuess);
    return true;
}

} // namespace orvane
