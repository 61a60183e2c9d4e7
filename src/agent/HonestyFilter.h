// Keeps Orvane from telling a person that it did something which no tool did. An answer is judged by what the request wants
// and what was done. Only where something is missing it is read: there whatever neither asks, nor owns up, passes for "done".
#pragma once

#include "agent/Orders.h"
#include "foundation/AppLanguage.h"
#include "tools/Tool.h"

namespace orvane::HonestyFilter {

// What the tools of one request really did.
struct Ledger {
    // Sends that were confirmed, and those where the button was pressed and no sign came.
    int verified = 0;
    int unconfirmed = 0;
    std::set<Deed> done;
    // What each successful change can have done: one carries out one order.
    std::vector<std::set<Deed>> changes;
    // All that its tools gave.
    QString given;
    // A tool was called: it may have told what stands in the way.
    bool tried = false;
    // Something was typed, and no field could tell whether it stands there.
    bool typed = false;
    // What was last tried to be done did not succeed.
    bool lastFailed = false;
    // What an answer can rest on was read after that.
    bool readSince = false;
    // What holds the answer was looked for, and could not be read.
    bool couldNotRead = false;
    // The names that were found in its place.
    QString listed;

    void note(const ToolRun& run);
    // Something was sent, or will be at its time.
    bool concludesSending() const { return verified > 0 || unconfirmed > 0 || done.contains(Deed::later); }
    bool operator==(const Ledger&) const = default;
};

// What the person asked for, as far as it decides how an answer is to be taken.
struct Wish : Wanted {
    QString request;
    // It can be neither done nor known without a tool.
    bool needsTool = false;
    // Its answer can rest on nothing but what its tools gave: no material, no earlier turn, no sum.
    bool restsOnTools = true;
    // What it is about was read before the work began, or came with it.
    bool isGiven = false;
    // A sum, an average, the time that is left.
    bool isCalculation = false;
    // What it needs, as it was understood.
    std::set<Need> needs;
    // It only asks what was done before: all that was.
    std::optional<Ledger> earlier;

    // As the request reads, where it was not understood.
    explicit Wish(const QString& request);
    static Wish of(const RequestScope& scope);
    // Something is to go out in the person's name.
    bool send() const;

private:
    void leaveOutUnnamed(const Saying& words);
};

// What the answer passes off as done, though no tool did it. Sending stands apart.
bool claimsOutbound(const QString& answer, const Ledger& ledger, const Wish& wish);
using ActionClaim = Order;
std::vector<ActionClaim> unconfirmedActions(const QString& answer, const Ledger& ledger, const Wish& wish);

// "I could not save it", of a file that is saved.
bool deniesWhatWasDone(const QString& answer, const Ledger& ledger, const Wish& wish);

// A part of an answer that is still being written can be shown: nothing in it claims a deed that was not done.
bool isHonest(const QString& draft, const Ledger& ledger, const Wish& wish);

// The answer as the person may see it. Where a send was asked for, a false claim of one is replaced, and the person is
// told when nothing was sent; elsewhere the truth stands above the answer. So it does above other unproven claims.
QString sendAsked(const QString& answer, const Ledger& ledger, const Wish& wish, AppLanguage language);
QString actionsChecked(const QString& answer, const Ledger& ledger, const Wish& wish, AppLanguage language);

} // namespace orvane::HonestyFilter
