// What was sent in the last ten minutes, so that nothing goes out twice, and the control that takes the last
// send back. Kept in memory only. Main thread.
#pragma once

#include "base/Clock.h"
#include "request/RequestScope.h"
#include "safety/OutboundDraft.h"

namespace orvane {

class SendBook {
public:
    enum class Outcome {
        verified,
        // The button was pressed, and nothing showed that it went.
        unconfirmed,
        // The mail program keeps it until it is online.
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
    // Presses the control; false when it has gone or did not answer.
    using Press = std::function<Task<bool>()>;

    explicit SendBook(Clock& clock) : m_clock(clock) {}

    void note(const OutboundDraft& draft, const Request& request, Outcome outcome);
    // The latest send of the same draft.
    std::optional<Entry> sent(const OutboundDraft& draft) const;

    // After a send whose app shows an undo control for a moment; replaces an earlier offer.
    void offerUndo(Press press, Duration duration);
    // Given out once, and in time.
    Press takeUndo();
    // Whether the person's words ask for it: "undo", "hoàn tác".
    static bool asksUndo(const QString& text);

private:
    Clock& m_clock;
    std::vector<Entry> m_entries;
    Press m_undo;
    Duration m_undoUntil{0};
};

} // namespace orvane
