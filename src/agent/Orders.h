// What a request orders to be done in the world: "set an alarm and turn off Wi-Fi" are two orders. Questions, and what asks
// for words alone, are none. An answer that says "I set an alarm" tells of the same, and is read by the same words.
#pragma once

#include "agent/Wording.h"
#include "tools/Deed.h"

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
    // Where its verb is none that is known here: "crop the photo".
    QString unknownVerb;

    // Nothing says which deed it would be.
    bool isVague() const;

    // Of a part of a sentence that begins with its verb.
    static std::optional<Order> in(const Saying& part);
    static std::vector<Order> ofRequest(const QString& words);
    // Where nobody knows better what was asked for: whatever changes something does it.
    static Order somehow(const QString& unknownVerb = {});
};

// Whether the answer is to be a text, which may tell of anything.
enum class WordsWanted {
    none,
    // A letter, a tweet. That it went out would still be a claim.
    written,
    // A translation, a story.
    only,
};
WordsWanted wordsWanted(const QString& request);
// "Did you send it?" may be about an earlier request.
bool asksWhatWasDone(const QString& request);

} // namespace orvane
