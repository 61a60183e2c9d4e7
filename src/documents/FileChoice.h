// Asks the person which of several files they meant. One question is on the screen at a time; the next one waits for
// its turn, and its time begins with it.
//
//     auto answer = co_await choice.ask("the budget", found, scope);
//     if (answer.file) read(answer.file->path);
#pragma once

#include "documents/FileFinder.h"
#include "request/RequestScope.h"

#include <QUuid>

namespace orvane {

class FileChoice {
public:
    struct Question {
        QUuid id;
        // The name that was looked for.
        QString asked;
        std::vector<FileFinder::Candidate> candidates;
        QDateTime expiresAt;
        bool operator==(const Question&) const = default;
    };
    struct Answer {
        enum class Kind {
            chosen,
            // The person said no, or nothing in time.
            declined,
            // Nobody can be asked.
            unavailable,
        };
        Kind kind;
        std::optional<FileFinder::Candidate> file;
        bool operator==(const Answer&) const = default;
    };

    explicit FileChoice(Clock& clock) : m_clock(clock) {}

    // Ends with Cancelled when the request is stopped: that is no "no".
    Task<Answer> ask(QString asked, std::vector<FileFinder::Candidate> candidates, RequestScope scope);

    // Who shows the questions. Without them nobody is asked.
    std::function<void(const Question&)> present;
    std::function<void(QUuid id)> dismiss;
    // The person's answer; a file that was not offered counts as a "no". What is no longer asked is ignored.
    void choose(QUuid id, const FileFinder::Candidate& file);
    void decline(QUuid id);

private:
    struct Asked {
        Question question;
        Completion<Answer> answer;
    };
    void showFirst();
    void remove(QUuid id);

    Clock& m_clock;
    // The first is on the screen.
    std::deque<Asked> m_questions;
    Subscription m_expiry;
};

} // namespace orvane
