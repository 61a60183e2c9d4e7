// A letter on its way into the window. Part of its request, so that whoever tries again goes on with what was written:
//
//     auto& state = scope->part<LetterState>();
#pragma once

#include "letters/LetterTools.h"
#include "screen/ReadBack.h"

#include <algorithm>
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

    // The texts of letters to others of this request, each in an e-mail of its own, which no other letter may replace.
    std::vector<QString> others;
    // One of them has the file that the person asked for.
    bool otherHasFile = false;
    bool isOther(const QString& body) const {
        return std::ranges::any_of(others, [text = ReadBack::normalized(body)](const QString& other) {
            return text.contains(ReadBack::normalized(other));
        });
    }
};

} // namespace orvane
