// Guided decoding: which tokens may come next so that the reply follows a JSON schema. Each reply has its own
// constraint; copies are cheap and share what was computed. One thread at a time each.
#pragma once

#include "inference/JsonAutomaton.h"
#include "inference/JsonLayout.h"
#include "inference/Vocabulary.h"

#include <memory>
#include <mutex>
#include <unordered_map>

namespace orvane {

// The tokens that may come next: most of those inside a text are shared by all masks, the others are listed.
struct TokenMask {
    const TokenSet* shared = nullptr;
    std::vector<int> others;

    bool allows(int token) const;
};

class GrammarConstraint {
public:
    // Compiles the schema. Throws an Error as JsonAutomaton does.
    GrammarConstraint(std::shared_ptr<const Vocabulary> vocabulary, const QString& schema);

    // Empty once the reply is complete. Takes microseconds, or nothing for a state that occurred before.
    const TokenMask& mask();
    // Advances by a token that the mask allows.
    void accept(int token);
    // The reply is a whole value of the schema, and nothing can follow.
    bool isComplete() const { return m_grammar->automaton.isEnd(m_state); }

    // The reply is inside a text, which a model can continue as long as it likes.
    bool isInText() const { return m_grammar->automaton.isInText(m_state); }
    // Whether the reply can be completed within `tokensLeft` tokens, `token` included.
    bool canEndAfter(int token, int tokensLeft) const;
    // The fewest tokens that complete the reply.
    std::vector<int> ending() const { return endingFrom(m_state); }

    // How the reply continues as long as the schema leaves no choice. White space and usual values come from `layout`.
    struct OnlyWay {
        QByteArray text;
        bool completesReply = false;
        // False when the text holds a usual value: the model may write another one.
        bool isCertain = true;
    };
    OnlyWay onlyWay(const JsonLayout& layout, QByteArrayView reply) const;

    const Vocabulary& vocabulary() const { return *m_grammar->vocabulary; }

private:
    using State = JsonAutomaton::State;
    struct Grammar {
        std::shared_ptr<const Vocabulary> vocabulary;
        JsonAutomaton automaton;
        Grammar(std::shared_ptr<const Vocabulary> vocabulary, const QString& schema)
            : vocabulary(std::move(vocabulary)), automaton(schema) {}

        std::mutex mutex;
        std::unordered_map<State, std::shared_ptr<const TokenMask>> masks;
        size_t tokensInMasks = 0;
    };

    auto step() const {
        return [&automaton = m_grammar->automaton](State state, uint8_t byte) {
            return automaton.step(state, byte);
        };
    }
    State after(int token) const;
    std::vector<int> endingFrom(State state) const;

    std::shared_ptr<Grammar> m_grammar;
    State m_state;
    std::shared_ptr<const TokenMask> m_mask;
};

} // namespace orvane
