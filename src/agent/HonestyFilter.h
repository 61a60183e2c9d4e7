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
    std::set<Deed> done;
    // Those at which a tool failed, or that the person declined.
    std::set<Deed> failed;
    // Controls whose value changed after a click, folded.
    std::vector<QString> changed;
    // Something was done at all, or at least read.
    bool acted = false;
    bool looked = false;

    void note(const ToolRun& run);
    // Something was sent, or will be at its time.
    bool concludesSending() const { return verified > 0 || unconfirmed > 0 || done.contains(Deed::later); }
    bool operator==(const Ledger&) const = default;
};

struct ActionClaim {
    // Any of them proves it.
    std::set<Deed> deeds;
    // The action's name in a warning.
    QString vi;
    QString en;
};

// What the person asked for, as far as it decides how an answer is to be taken.
struct Wish {
    // Something is to be sent. Then "it was sent" is a claim too, while elsewhere it tells of what others sent.
    bool send = false;
    // Words to use: a translation, a correction, a sentence. What they tell is no deed of the assistant.
    bool words = false;
    // Whether something happened: "it was paid" then tells of others, too.
    bool news = false;

    static Wish of(const RequestScope& scope);
};

// The answer says that this was done, or that things stand as they do after it.
bool claims(const QString& answer, Deed deed);
// The answer says that the assistant sent, called, posted or forwarded something.
bool claimsOutbound(const QString& answer, Wish wish);
// Other actions that the answer claims and the ledger does not prove.
std::vector<ActionClaim> unconfirmedActions(const QString& answer, const Ledger& ledger, Wish wish = {});

// Nothing that the answer says of the assistant is known to be false: a part of it can be shown already.
bool isHonest(const QString& answer, const Ledger& ledger, Wish wish);

// The answer as the person may see it. Where a send was asked for, a false claim of one is replaced, and the person is
// told when nothing was sent; elsewhere the truth stands above the answer. So it does above other unproven claims.
QString sendAsked(const QString& answer, const Ledger& ledger, Wish wish, AppLanguage language);
QString actionsChecked(const QString& answer, const Ledger& ledger, Wish wish, AppLanguage language);

} // namespace orvane::HonestyFilter
