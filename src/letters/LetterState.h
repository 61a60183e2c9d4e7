// A letter on its way into the window. Part of its request, so a second attempt goes on with what was written:
//
//     auto& state = scope->part<LetterState>();
#pragma once

#include "letters/LetterTools.h"

#include <set>

namespace orvane {

struct LetterState {
    // The letter's readers, in the person's own words; empty if they named none.
    std::set<QString> readers;
    // The readers' addresses, from the person's words or from contact cards.
    std::vector<QString> addresses;
    // Written, but not yet checked against the sender's documents.
    std::optional<LetterTools::Letter> draft;
    // Ready, but not in an e-mail yet.
    std::optional<LetterTools::Letter> waiting;
    // The letter in the open e-mail.
    QString written;

    // Another letter of this request has the file that the person asked for.
    bool otherHasFile = false;
};

} // namespace orvane
