// The runtime's own grammar with the vocabulary of a real model. It is slow but independent, so it checks ours.
#pragma once

#include "base/Error.h"
#include "inference/TokenSet.h"
#include "inference/Vocabulary.h"

#include <json-schema-to-grammar.h>
#include <llama-cpp.h>

namespace orvane {

// Answers, for each token of a vocabulary, whether the runtime's own grammar allows it next. The
// constructor loads the vocabulary, `start` sets the schema, and then `judge` and `accept` take
// turns, one token at a time. `start` must come before both, and may be called again for another
// schema.
class RuntimeGrammar {
public:
    // "gemma-4" or "qwen35".
    explicit RuntimeGrammar(const QString& vocabulary) {
        // The runtime has one log function for the whole process, so this silences it everywhere.
        llama_log_set([](ggml_log_level, const char*, void*) {}, nullptr);
        auto params = llama_model_default_params();
        // Leaves out the weights, which a grammar does not need.
        params.vocab_only = true;
        auto file = MODEL_RUNTIME_VOCABULARIES "/ggml-vocab-" + vocabulary.toUtf8() + ".gguf";
        m_model.reset(llama_model_load_from_file(file, params));
        if (!m_model) throw Error("There is no vocabulary " + vocabulary);
        // Belongs to the model and is valid only as long as `m_model` holds it.
        m_vocab = llama_model_get_vocab(m_model.get());
        for (int token = 0; token < llama_vocab_n_tokens(m_vocab); ++token)
            m_candidates.push_back({token, 0, 0});
    }

    // Contains only texts, no markers such as "<think>".
    std::shared_ptr<const Vocabulary> vocabulary() const {
        std::vector<QByteArray> pieces(m_candidates.size());
        char buffer[1024];
        for (int token = 0; token < int(pieces.size()); ++token) {
            // A token that is skipped keeps an empty piece, so the index of a piece is still its
            // token.
            if (llama_vocab_get_attr(m_vocab, token) & LLAMA_TOKEN_ATTR_USER_DEFINED) continue;
            int length = llama_token_to_piece(m_vocab, token, buffer, sizeof buffer, 0, false);
            if (length > 0) pieces[size_t(token)] = QByteArray(buffer, length);
        }
        return std::make_shared<Vocabulary>(std::move(pieces));
    }

    // Translates the schema into the runtime's grammar language, where "root" is the rule to begin
    // with.
    void start(const QString& schema) {
        auto grammar = json_schema_to_grammar(common_json::parse(schema.toStdString()));
        m_grammar.reset(llama_sampler_init_grammar(m_vocab, grammar.c_str(), "root"));
        if (!m_grammar) throw Error("The runtime cannot read the schema");
    }
    // Which tokens may come next, as logits: forbidden ones are minus infinity.
    const std::vector<llama_token_data>& judge() {
        // The sampler writes into these same entries, so what was forbidden at the last place must
        // be allowed again first. The next call also overwrites the list that was returned.
        for (auto& candidate : m_candidates) candidate.logit = 0;
        llama_token_data_array candidates{m_candidates.data(), m_candidates.size(), -1, false};
        llama_sampler_apply(m_grammar.get(), &candidates);
        return m_candidates;
    }
    void accept(int token) { llama_sampler_accept(m_grammar.get(), token); }

private:
    llama_model_ptr m_model;
    const llama_vocab* m_vocab;
    // Stands below the model, so it is freed before the vocabulary that it was made with.
    llama_sampler_ptr m_grammar;
    std::vector<llama_token_data> m_candidates;
};

} // namespace orvane
