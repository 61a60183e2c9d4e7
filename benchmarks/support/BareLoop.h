// The simplest loop over the runtime: read the prompt, take the likeliest token, read it, and so on.
#pragma once

#include <QString>

#include <llama-cpp.h>

#include <algorithm>
#include <vector>

namespace orvane {

// Holds one conversation in one context. read() appends to it, and write() goes on from the logits
// of the last decode, so something must have been read first.
class BareLoop {
public:
    explicit BareLoop(const QString& file, int threads = 1)
        : m_model(llama_model_load_from_file(file.toUtf8(), llama_model_default_params())) {
        auto params = llama_context_default_params();
        params.n_ctx = 16384;
        // The same 512 as the pieces in read(): a single decode takes no more tokens than n_batch.
        params.n_batch = params.n_ubatch = 512;
        params.n_threads = params.n_threads_batch = threads;
        m_context.reset(llama_init_from_model(m_model.get(), params));
    }

    // Takes a copy because the batch points into the tokens and wants them mutable. 1,100 tokens
    // go in as 512, 512 and 76.
    void read(std::vector<int> tokens) {
        for (size_t from = 0; from < tokens.size(); from += 512) {
            auto count = std::min<size_t>(512, tokens.size() - from);
            llama_decode(m_context.get(), llama_batch_get_one(tokens.data() + from, int(count)));
        }
    }
    void write(int count) {
        int size = llama_vocab_n_tokens(llama_model_get_vocab(m_model.get()));
        for (int i = 0; i < count; ++i) {
            // The logits belong to the context and change with the next decode, so the token is
            // picked before it.
            const float* logits = llama_get_logits_ith(m_context.get(), -1);
            int token = int(std::max_element(logits, logits + size) - logits);
            llama_decode(m_context.get(), llama_batch_get_one(&token, 1));
        }
    }
    void forget() { llama_memory_clear(llama_get_memory(m_context.get()), false); }

    std::vector<uint8_t> state() {
        std::vector<uint8_t> state(llama_state_seq_get_size(m_context.get(), 0));
        llama_state_seq_get_data(m_context.get(), state.data(), state.size(), 0);
        return state;
    }
    // Replaces what was read. The saved state has no logits, so read() at least one token before
    // write().
    void restore(const std::vector<uint8_t>& state) {
        forget();
        llama_state_seq_set_data(m_context.get(), state.data(), state.size(), 0);
    }

private:
    // Declared before the context, so that the context is freed first.
    llama_model_ptr m_model;
    llama_context_ptr m_context;
};

} // namespace orvane
