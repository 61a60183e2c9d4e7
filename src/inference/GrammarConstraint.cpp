/*
 * Follows one reply as a state of its schema's automaton and works out which tokens may come next.
 * Masks and endings come from walking trees of tokens through the automaton; `accept` moves the
 * state and drops the mask, so that the next `mask` call finds or computes another. Copies share
 * one grammar and its masks behind a mutex, while the state and the current mask belong to each
 * copy.
 */
#include "inference/GrammarConstraint.h"

#include <algorithm>

namespace orvane {

// About 4 MB for each schema. A reply meets some hundred states with some hundred tokens each.
static constexpr size_t maxTokensInMasks = 1'000'000;

bool TokenMask::allows(int token) const {
    return (shared && shared->contains(token))
           || std::find(others.begin(), others.end(), token) != others.end();
}

GrammarConstraint::GrammarConstraint(std::shared_ptr<const Vocabulary> vocabulary, const QString& schema)
    : m_grammar(std::make_shared<Grammar>(std::move(vocabulary), schema)),
      m_state(m_grammar->automaton.start()) {}

const TokenMask& GrammarConstraint::mask() {
    if (m_mask) return *m_mask;
    auto& grammar = *m_grammar;
    {
        std::lock_guard lock(grammar.mutex);
        if (auto known = grammar.masks.find(m_state); known != grammar.masks.end()) {
            m_mask = known->second;
            return *m_mask;
        }
    }
    // Computed without the lock, so that other replies need not wait. Two may compute the same
    // mask; `emplace` then keeps the first, and this constraint uses its own equal one.
    auto mask = std::make_shared<TokenMask>();
    auto add = [&](int token, State) { mask->others.push_back(token); };
    if (isInText()) {
        const auto& text = vocabulary().inText(JsonAutomaton::part(m_state));
        mask->shared = &text.staying;
        text.leaving.walk(grammar.automaton.after(m_state), step(), add);
    } else {
        vocabulary().tree().walk(m_state, step(), add);
    }
    m_mask = mask;

    std::lock_guard lock(grammar.mutex);
    // Masks in use survive this, as each constraint holds its current one by shared pointer.
    if (grammar.tokensInMasks > maxTokensInMasks) {
        grammar.masks.clear();
        grammar.tokensInMasks = 0;
    }
    grammar.masks.emplace(m_state, mask);
    grammar.tokensInMasks += mask->others.size();
    return *m_mask;
}

GrammarConstraint::State GrammarConstraint::after(int token) const {
    State state = m_state;
    for (char byte : vocabulary().piece(token)) state = m_grammar->automaton.step(state, uint8_t(byte));
    return state;
}

void GrammarConstraint::accept(int token) {
    State next = after(token);
    // An empty piece leaves the state as it was, so checking for the dead state alone would let it
    // pass and spend budget without any progress.
    if (!next || vocabulary().piece(token).isEmpty()) {
        throw Error("guided decoding", 0, QString("Token %1 does not fit the reply's schema.").arg(token));
    }
    m_state = next;
    m_mask.reset();
}

bool GrammarConstraint::canEndAfter(int token, int tokensLeft) const {
    // `tokensLeft` counts `token` too, hence `<`: with 5 left, an ending of 4 bytes surely fits,
    // while one of 9 bytes needs the search, which may find 3 tokens for it.
    State next = after(token);
    // Every token has at least one byte, so counting bytes mostly answers this without a search for tokens.
    return m_grammar->automaton.toEnd(next) < tokensLeft || int(endingFrom(next).size()) < tokensLeft;
}

// Greedy: each round takes the token that leaves the fewest bytes to the end. If `"]}` is missing
// and the best tokens are `"]` and `}`, the rest shrinks from 3 bytes to 1 to 0. A token must
// shorten the rest to be taken, so the loop ends.
std::vector<int> GrammarConstraint::endingFrom(State state) const {
    const auto& automaton = m_grammar->automaton;
    std::vector<int> ending;
    while (int left = automaton.toEnd(state)) {
        int best = -1;
        State next = state;
        auto consider = [&](int token, State then) {
            if (automaton.toEnd(then) >= left) return;
            left = automaton.toEnd(then);
            best = token;
            next = then;
        };
        if (automaton.mayLeaveText(state)) {
            // Only tokens that close the text bring the end nearer. The whole tree would take a thousand times longer.
            vocabulary()
                .inText(JsonAutomaton::part(state))
                .leaving.walk(automaton.after(state), step(), consider);
        } else {
            vocabulary().tree().walk(state, step(), consider);
        }
        if (best < 0) throw Error("guided decoding", 0, "The model has no tokens that complete the reply.");
        ending.push_back(best);
        state = next;
    }
    return ending;
}

GrammarConstraint::OnlyWay GrammarConstraint::onlyWay(const JsonLayout& layout, QByteArrayView reply) const {
    const auto& automaton = m_grammar->automaton;
    auto json = reply.toByteArray();
    // Models have tokens for empty values, so a text or a list that was only opened will not be empty.
    auto usualValue = [&] {
        bool isOpened = json.size() == reply.size() && (reply.endsWith('"') || reply.endsWith('['));
        return isOpened ? QByteArray() : layout.usualValue(json);
    };
    bool isCertain = true;
    State state = m_state;
    while (json.size() < reply.size() + 200) {
        auto next = automaton.onlyWay(state);
        auto way = next ? QByteArray(1, next->byte) : usualValue();
        if (next && next->afterBlanks)
            way.prepend(layout.between(json.isEmpty() ? '\0' : json.back(), next->byte));
        // A way is taken whole or not at all: an empty one, or a usual value that the schema
        // refuses, ends the loop and leaves `isCertain` as it was.
        State then = way.isEmpty() ? JsonAutomaton::dead : state;
        for (char byte : way) then = automaton.step(then, uint8_t(byte));
        if (!then) break;
        isCertain &= next.has_value();
        state = then;
        json += way;
    }
    return {json.sliced(reply.size()), automaton.isEnd(state), isCertain};
}

} // namespace orvane
