// Keeps Orvane from telling a person that it did something which no tool did. It finds the claims in an answer, English
// or Vietnamese, and holds them against what the tools of the request reported.
#pragma once

#include "foundation/AppLanguage.h"
#include "tools/Tool.h"

#include <set>

namespace orvane::HonestyFilter {

// What the tools of one request really did.
struct Ledger {
    // Sends that were confirmed, and those where the button was pressed and no sign came.
    int verified = 0;
    int unconfirmed = 0;
    // Texts that landed in a field or a document.
    int written = 0;
    // Kinds of action: "event", "delete", "volume", …
    std::set<QString> done;
    // Controls whose value changed after a click, folded.
    std::vector<QString> changed;

    void note(const ToolRun& run);
    bool operator==(const Ledger&) const = default;
};

struct ActionClaim {
    QString kind;
    // The action's name in a warning.
    QString vi;
    QString en;
};

// The answer says that something was sent, called, posted or forwarded.
bool claimsOutbound(const QString& answer);
// Other actions that the answer claims and the ledger does not prove.
std::vector<ActionClaim> unconfirmedActions(const QString& answer, const Ledger& ledger);

// The answer as the person may see it: a false claim of sending replaced, other unproven claims under a warning.
// `asked`: the person asked for something to be sent, and is told when nothing was.
QString sendAsked(const QString& answer, const Ledger& ledger, bool asked, AppLanguage language);
QString actionsChecked(const QString& answer, const Ledger& ledger, AppLanguage language);

} // namespace orvane::HonestyFilter
