// What a request wants, read off its words. Whatever neither asks something, nor wants a text, nor is mere talk is to be done:
// "set an alarm and turn off Wi-Fi" are two orders.
#pragma once

#include "agent/Wording.h"
#include "tools/Deed.h"

#include <optional>
#include <set>
#include <vector>

namespace orvane {

struct Order {
    // As a warning calls it.
    struct Name {
        QString vi;
        QString en;
        bool operator==(const Name&) const = default;
    };
    Name name;
    // Any of them carries it out.
    std::set<Deed> doneBy;
    // Something goes out in the person's name.
    bool sends = false;
    // Its words are those of a deed. "Chicken soup" may be no order at all: there the answer must tell of one.
    bool isClear = true;
    // "… with eggs and milk on my desktop" may be no order of its own, but part of the one before.
    bool mayBelongToAnother = false;

    // Nothing says which deed it would be.
    bool isVague() const;
    // The person is to be reminded or woken: what of, is not to be done.
    bool isForLater() const;
    static Order somehow();
    static Order sending();
    // To find something out.
    static Order looking();
};

// Whether the words are about sound, Wi-Fi or a picture of the screen. Nothing for deeds that have many names.
std::optional<bool> speaksOf(const Saying& words, Deed deed);

struct Wanted {
    std::vector<Order> orders;
    // What only this computer can tell: "when is my next meeting?"
    bool isLookup = false;
    // It asks for something that is known, but not how one does things. What changes from day to day nobody knows by heart.
    bool isQuestion = false;
    bool isCurrent = false;
    // It speaks of something that is there: "this", "my", "on Monday".
    bool isAtHand = false;
    // A text, an explanation: its words may tell of anything.
    bool isText = false;
    // Steps are to be kept for later: none of them is to be done now.
    bool isRoutine = false;
    // It brings the text that it is about.
    bool hasMaterial = false;

    static Wanted in(const QString& request);
    // Nobody says more than that: the rest is a text that was pasted.
    static QString saidIn(const QString& request);
};

} // namespace orvane
