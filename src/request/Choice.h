// Asks the person on the screen which of several files or people they mean, and waits for the answer. Main thread.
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
        // The person's own words.
        QString asked;
        // Where the candidates were found, so that the person recognises them. May be empty.
        QString place;
        std::vector<Candidate> candidates;
        // After this time the question counts as declined.
        QDateTime expiresAt;
        bool operator==(const Question&) const = default;
    };
    struct Answer {
        // One of the question's candidates. Absent: the person declined or did not answer in time.
        std::optional<Candidate> chosen;
        // Nobody could be asked.
        bool unavailable = false;
        bool operator==(const Answer&) const = default;
    };

    explicit Choice(Clock& clock) : m_clock(clock) {}

    // Set by the windows: `present` shows a question, `dismiss` removes it.
    std::function<void(const Question&)> present;
    std::function<void(const QUuid&)> dismiss;

    // The time spent waiting does not count towards the limits of the request.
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

    // The person's choice. Ignored after the question has ended. A candidate that was not offered counts as a refusal.
    void choose(const QUuid& id, const Candidate& candidate) {
        auto open = m_open.find(id);
        if (open == m_open.end()) return;
        bool isOffered = std::ranges::count(open->second.question.candidates, candidate) > 0;
        end(id, isOffered ? std::optional(candidate) : std::nullopt);
    }
    void decline(const QUuid& id) { end(id, {}); }
    // For when the person stops everything.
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
