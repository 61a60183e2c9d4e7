// Guided decoding: which tokens may come next so that the reply follows a JSON schema. One constraint belongs
// to one reply; copies are cheap, go on independently and share what was computed. One thread at a time each.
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

    // No tokens once the reply is complete. Costs microseconds, nothing where the reply has been before.
    const TokenMask& mask();
    // Goes on by a token that the mask allows.
    void accept(int token);
    // The reply is a whole value of the schema, and nothing can follow.
    bool isComplete() const { return m_grammar->automaton.isEnd(m_state); }

    // The reply is inside a text, where a model goes on as long as it likes.
    bool isInText() const { return m_grammar->automaton.isInText(m_state); }
    // Whether the reply can be completed with so many more tokens, this one first.
    bool canEndAfter(int token, int tokensLeft) const;
    // The tokens that complete the reply soonest.
    std::vector<int> ending() const { return endingFrom(m_state); }

    // How the reply so far goes on for as long as the schema leaves no choice, with white space and usual values as
    // `layout` has them.
    struct OnlyWay {
        QByteArray text;
        bool completesReply = false;
        // It holds no value that could also be another one.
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
