// A letter on its way into the window. Part of its request, so that whoever tries again goes on with what was written:
//
//     auto& state = scope->part<LetterState>();
#pragma once

#include "letters/LetterTools.h"

namespace orvane {

struct LetterState {
    // Written, and not yet held against the sender's documents.
    std::optional<LetterTools::Letter> draft;
    // Ready, and not in an e-mail yet.
    std::optional<LetterTools::Letter> waiting;
};

} // namespace orvane
