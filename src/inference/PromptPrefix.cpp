#include "inference/PromptPrefix.h"

#include <algorithm>

namespace orvane {

// Prompts that share fewer tokens count as different: the earlier one is then kept as it is.
static constexpr int leastShared = 256;

static int sharedBeginning(const std::vector<int>& a, const std::vector<int>& b) {
    return int(std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin());
}

PromptPrefix::Read PromptPrefix::read(Slot slot, ModelPrompt prompt, const std::stop_token& stop,
                                      const std::vector<int>& guess) {
    // Such short beginnings are never reused.
    std::erase_if(prompt.partings, [](int parting) { return parting < leastShared; });

    auto best = m_kept.end();
    // The last token is always read again: the reply starts from its logits.
    int shared = 0, most = int(prompt.tokens.size()) - 1;
    for (auto kept = m_kept.begin(); kept != m_kept.end() && slot != Slot::none; ++kept) {
        int beginning = std::min(sharedBeginning(kept->cache->tokens(), prompt.tokens), most);
        if (kept->slot != slot || beginning < std::max(shared, leastShared)) continue;
        best = kept;
        shared = beginning;
    }
    if (best == m_kept.end()) {
        add(slot);
    } else {
        std::rotate(best, best + 1, m_kept.end());
        dropFinished();
    }
    ModelCache& cache = *m_kept.back().cache;
    int reused = cache.cutTo(shared);
    std::span<const int> tokens(prompt.tokens);
    auto systemText = tokens.first(size_t(std::min(prompt.systemText, most)));
    bool isKept = slot != Slot::none;
    if (isKept && m_onDisk.longest(systemText) >= reused + leastShared) {
        makeRoom(cache, m_onDisk.longest(systemText) - reused);
        m_onDisk.load(systemText, cache);
        reused = int(cache.tokens().size());
    }
    // Prompts also differ here, for instance in the listed tools. The next one can then return to this place.
    if (shared - reused >= leastShared) {
        prompt.partings.push_back(shared);
        std::ranges::sort(prompt.partings);
    }

    makeRoom(cache, int(tokens.size() + guess.size()) - reused);
    int place = reused, end = int(systemText.size());
    if (isKept && place < end && end - m_onDisk.longest(systemText) >= leastShared) {
        cache.read(tokens.subspan(size_t(place), size_t(end - place)), stop, {.partings = prompt.partings});
        m_onDisk.keep(cache);
        place = end;
    }
    std::vector<int> rest(tokens.begin() + place, tokens.end());
    rest.insert(rest.end(), guess.begin(), guess.end());
    cache.read(rest, stop, {.partings = prompt.partings, .guessed = int(guess.size())});
    return {cache, reused};
}

bool PromptPrefix::isOnDisk(const ModelPrompt& prompt) const {
    auto systemText = std::span<const int>(prompt.tokens).first(size_t(prompt.systemText));
    return int(systemText.size()) - m_onDisk.longest(systemText) < leastShared;
}

PromptPrefix::Kept& PromptPrefix::add(Slot slot) {
    // Create the new cache before dropping others: without any cache the model would free its memory.
    auto cache = m_model.makeCache();
    dropFinished();
    if (!cache) cache = m_model.makeCache();
    while (!cache) {
        m_kept.erase(m_kept.begin());
        cache = m_model.makeCache();
    }
    return m_kept.emplace_back(Kept{slot, std::move(cache)});
}

void PromptPrefix::dropFinished() {
    std::erase_if(m_kept, [](const Kept& kept) { return kept.slot == Slot::none; });
}

bool PromptPrefix::makeRoom(const ModelCache& cache, int tokens) {
    while (true) {
        int held = 0;
        for (const Kept& kept : m_kept) held += int(kept.cache->tokens().size());
        if (held + tokens <= m_model.capacity()) return true;
        if (m_kept.front().cache.get() == &cache) return false;
        m_kept.erase(m_kept.begin());
    }
}

} // namespace orvane
