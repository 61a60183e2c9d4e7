// A letter on its way into the window. Part of its request, so that whoever tries again goes on with what was written:
//
//     auto& state = scope->part<LetterState>();
#pragma once

#include "letters/LetterTools.h"

#include <set>

namespace orvane {

struct LetterState {
    // For whom the letter is, in the person's own words; empty where nobody said.
    std::set<QString> readers;
    // The person's addresses for it.
    std::vector<QString> addresses;
    // Written, and not yet held against the sender's documents.
    std::optional<LetterTools::Letter> draft;
    // Ready, and not in an e-mail yet.
    std::optional<LetterTools::Letter> waiting;
    // What stands in the open e-mail.
    QString written;

    // A letter of this request to somebody else has the file that the person asked for.
    bool otherHasFile = false;
};

} // namespace orvane
