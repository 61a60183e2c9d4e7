// Wordings with which an assistant claims a deed, looked up in an answer, English or Vietnamese. "I sent it" and "Đã gửi
// cho Lan" claim something; "not sent yet", "Lan sent you a file" and "the film is called …" do not.
//
//     static const Claims sending("sent, đã gửi");
//     if (sending.areIn(Claims::Answer(text))) …
#pragma once

#include "base/Phrases.h"

#include <QSet>

namespace orvane {

class Claims {
public:
    struct Word : Phrases::Word {
        // What the word can be in a clause, a bit each.
        unsigned roles = 0;
        // Where it begins in the clause's text.
        qsizetype start = 0;
    };
    struct Clause {
        std::vector<Word> words;
        // Folded, the words with a blank after each.
        QString text;
    };

    // An answer, ready to be searched for many claims.
    class Answer {
    public:
        explicit Answer(QString text);

    private:
        friend class Claims;
        void add(const QString& clause);

        std::vector<Clause> m_clauses;
        // Folded: most claims share no word with the answer.
        QSet<QString> m_words;
    };

    // Separated by commas.
    explicit Claims(const QString& phrases);
    bool areIn(const Answer& answer) const;

private:
    std::vector<std::vector<Phrases::Word>> m_phrases;
};

} // namespace orvane
