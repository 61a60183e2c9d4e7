// Wordings with which an assistant claims a deed, looked up in an answer, English or Vietnamese. "I sent it" and "Đã gửi
// cho Lan" claim something; "not sent yet", "Lan sent you a file" and "the film is called …" do not.
//
//     static const Claims sending("sent, đã gửi");
//     if (sending.areIn(Claims::clausesOf(answer))) …
#pragma once

#include "base/Phrases.h"

namespace orvane {

class Claims {
public:
    struct Word {
        Phrases::Word word;
        // What the word can be in a clause, a bit each.
        unsigned roles = 0;
    };
    using Clause = std::vector<Word>;

    // An answer, ready to be searched for many claims. What it asks is left out.
    static std::vector<Clause> clausesOf(const QString& answer);

    // Separated by commas.
    explicit Claims(const QString& phrases);
    bool areIn(const std::vector<Clause>& clauses) const;

private:
    std::vector<std::vector<Phrases::Word>> m_phrases;
};

} // namespace orvane
