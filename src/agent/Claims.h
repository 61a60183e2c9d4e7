// Wordings with which an assistant claims a deed, looked up in an answer, English or Vietnamese. "I sent it" and "Đã gửi
// cho Lan" claim something; "not sent yet", "Lan sent you a file" and "the film is called …" do not.
//
//     static const Claims setting("alarm set, set … alarm, đã đặt … báo thức");
//     if (setting.areIn(Claims::Answer(text))) …
#pragma once

#include "base/Phrases.h"

#include <QRegularExpression>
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
        // Not after a comma, and not the label of what follows, as in "Sent: Monday".
        bool isSentence = false;
        // Somebody else's words: "According to Lan, …".
        bool isReported = false;
    };

    // An answer, ready to be searched for many claims.
    class Answer {
    public:
        explicit Answer(QString text);

    private:
        friend class Claims;
        void add(const QString& clause, bool isSentence, bool isReported);

        std::vector<Clause> m_clauses;
        // Folded: most claims share no word with the answer.
        QSet<QString> m_words;
    };

    // Separated by commas. "…" stands for up to four words. What follows can show that a phrase claims nothing: "opened
    // in 1920". `unless` finds that in the folded rest of the clause, each word with a blank after it.
    explicit Claims(const QString& phrases, const QString& unless = {});

    enum class Teller {
        // "I sent it", "Sent!": the assistant speaks of itself.
        assistant,
        // "It was sent" as well, where no one else can have done it.
        anyone,
    };
    bool areIn(const Answer& answer, Teller teller = Teller::anyone) const;

private:
    using Words = std::vector<Phrases::Word>;
    // What stands between the gaps.
    struct Phrase {
        std::vector<Words> parts;
        // "Marked as not read": the word belongs to the claim, and does not take it back.
        bool saysNot = false;
    };
    std::vector<Phrase> m_phrases;
    std::optional<QRegularExpression> m_unless;
};

} // namespace orvane
