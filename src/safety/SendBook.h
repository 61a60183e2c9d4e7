// The sends of the last ten minutes, so that nothing goes out twice, and the control that undoes the last one. Kept in
// memory only. Main thread.
#pragma once

#include "base/Clock.h"
#include "request/RequestScope.h"
#include "safety/OutboundDraft.h"

namespace orvane {

class SendBook {
public:
    enum class Outcome {
        verified,
        // The button was pressed, but nothing confirmed the send.
        unconfirmed,
        // The mail program keeps the message until it is online.
        waits
    };
    struct Entry {
        QString fingerprint;
        QDateTime at;
        // The trace record of the request that sent it.
        QString request;
        Outcome outcome = Outcome::verified;
        bool operator==(const Entry&) const = default;
    };
    // Presses the undo control. False when the control is gone or did not answer.
    using Press = std::function<Task<bool>()>;

    explicit SendBook(Clock& clock) : m_clock(clock) {}

    void note(const OutboundDraft& draft, const Request& request, Outcome outcome);
    // The latest send of the same draft.
    std::optional<Entry> sent(const OutboundDraft& draft) const;

    // Call this after a send whose app shows an undo control for a moment. Replaces an earlier offer.
    void offerUndo(Press press, Duration duration);
    // Gives the control only once, and only in time.
    Press takeUndo();
    // Whether the person asks to undo: "undo", "hoàn tác".
    static bool asksUndo(const QString& text);

private:
    Clock& m_clock;
    std::vector<Entry> m_entries;
    Press m_undo;
    Duration m_undoUntil{0};
};

} // namespace orvane
