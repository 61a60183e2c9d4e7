// Asks the person which of several people on the screen they mean.
#pragma once

#include "request/Choice.h"

namespace orvane {

struct PersonCandidate {
    // The name as the app shows it.
    QString name;
    // The conversation with this person is open now.
    bool isOpen = false;
    // Distinguishes people with the same name, from 0.
    qint64 occurrence = 0;
    bool operator==(const PersonCandidate&) const = default;

    QString id() const {
        return name + "|" + (isOpen ? "true" : "false") + "|" + QString::number(occurrence);
    }
};

class PersonChoice : public Choice<PersonCandidate> {
public:
    using Choice::Choice;

    // The open conversation comes first, then the others that fit.
    static std::vector<Candidate> candidates(const QString& open, const std::vector<QString>& others) {
        std::vector<Candidate> candidates{{.name = open, .isOpen = true}};
        for (auto other = others.begin(); other != others.end(); ++other)
            candidates.push_back({.name = *other, .occurrence = std::count(others.begin(), other, *other)});
        return candidates;
    }
};

} // namespace orvane
