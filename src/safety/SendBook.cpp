/*
 * Finds repeated sends by the draft's fingerprint and holds a single undo offer that runs out.
 */
#include "safety/SendBook.h"

#include "base/Phrases.h"

namespace orvane {

// In seconds; times are compared in milliseconds, so the limit is 600000.
static constexpr int remembered = 600;

void SendBook::note(const OutboundDraft& draft, const Request& request, Outcome outcome) {
    auto now = m_clock.now();
    std::erase_if(m_entries, [&](const Entry& entry) { return entry.at.msecsTo(now) > remembered * 1000; });
    m_entries.push_back({draft.fingerprint(), now, request.traceId, outcome});
}

std::optional<SendBook::Entry> SendBook::sent(const OutboundDraft& draft) const {
    auto fingerprint = draft.fingerprint();
    auto now = m_clock.now();
    for (auto entry = m_entries.rbegin(); entry != m_entries.rend(); ++entry) {
        // The age is checked again because old entries are dropped only in note(), which may have
        // run long ago.
        if (entry->fingerprint == fingerprint && entry->at.msecsTo(now) <= remembered * 1000) return *entry;
    }
    return {};
}

void SendBook::offerUndo(Press press, Duration duration) {
    m_undo = std::move(press);
    m_undoUntil = m_clock.steady() + duration;
}

SendBook::Press SendBook::takeUndo() {
    // Taking the offer uses it up, even when it is too late and the caller gets nullptr.
    auto undo = std::exchange(m_undo, nullptr);
    return m_clock.steady() <= m_undoUntil ? undo : nullptr;
}

bool SendBook::asksUndo(const QString& text) {
    static const Phrases phrases{"hoàn tác",    "undo",    "huỷ gửi",  "unsend",
                                 "hoàn tác đi", "undo it", "undo that"};
    return phrases.containsWordsOf(text);
}

} // namespace orvane
