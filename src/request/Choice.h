// Asks the person on the screen which of several things they mean, and waits for the answer. Files and people are asked
// about in this one way. Main thread.
//
//     auto answer = co_await choice.ask("Lan", "Messages", candidates, scope);
//     if (answer.chosen) use(*answer.chosen);
#pragma once

#include "request/RequestScope.h"

#include <QUuid>

#include <algorithm>
#include <map>

namespace orvane {

template <class CandidateType>
class Choice {
public:
    using Candidate = CandidateType;

    struct Question {
        QUuid id;
        // The person's own words for what they mean.
        QString asked;
        // Where the candidates were found, for the person to recognise; may be empty.
        QString place;
        std::vector<Candidate> candidates;
        // Nobody answers later than this: the question counts as declined.
        QDateTime expiresAt;
        bool operator==(const Question&) const = default;
    };
    struct Answer {
        // Always one of the question's candidates. Nothing: the person declined, or did not answer in time.
        std::optional<Candidate> chosen;
        // There was nobody to ask.
        bool unavailable = false;
        bool operator==(const Answer&) const = default;
    };

    explicit Choice(Clock& clock) : m_clock(clock) {}

    // Set by the windows: one shows a question, the other takes it off the screen.
    std::function<void(const Question&)> present;
    std::function<void(const QUuid&)> dismiss;

    // The time that the person takes does not count towards the limits of the request.
    Task<Answer> ask(QString asked, QString place, std::vector<Candidate> candidates, RequestScope scope,
                     Duration limit = 120s) {
        throwIfStopped(scope.stop);
        if (!present) co_return Answer{.chosen = {}, .unavailable = true};
        auto waiting = scope->waits.begin();
        Open open{{.id = QUuid::createUuid(),
                   .asked = asked,
                   .place = place,
                   .candidates = candidates,
                   .expiresAt = m_clock.now().addMSecs(limit / 1ms)},
                  {}};
        auto id = open.question.id;
        m_open.emplace(id, open);
        present(open.question);
        auto expiry = m_clock.after(limit, [this, id] { decline(id); });
        std::stop_callback stopped(scope.stop, [this, id] { decline(id); });
        auto answer = co_await outcome(open.answer);
        throwIfStopped(scope.stop);
        co_return answer;
    }

    // What the person picked. Ignored when the question has ended; taken as a refusal when it was never offered.
    void choose(const QUuid& id, const Candidate& candidate) {
        auto open = m_open.find(id);
        if (open == m_open.end()) return;
        bool isOffered = std::ranges::count(open->second.question.candidates, candidate) > 0;
        end(id, isOffered ? std::optional(candidate) : std::nullopt);
    }
    void decline(const QUuid& id) { end(id, {}); }
    // The person stopped everything.
    void declineAll() {
        while (!m_open.empty()) decline(m_open.begin()->first);
    }

private:
    struct Open {
        Question question;
        Completion<Answer> answer;
    };

    void end(const QUuid& id, std::optional<Candidate> chosen) {
        auto open = m_open.extract(id);
        if (!open) return;
        if (dismiss) dismiss(id);
        open.mapped().answer.finish({.chosen = std::move(chosen)});
    }

    Clock& m_clock;
    std::map<QUuid, Open> m_open;
};

} // namespace orvane
