/*
 * Asks the person which of several files is meant and lets the caller wait for the answer.
 * Questions queue up, and only the front one is shown and has a running timer. A choice, a
 * refusal, the timer or a stopped request each end in remove(), which shows the next one.
 */
#include "documents/FileChoice.h"

#include <algorithm>

namespace orvane {

// Long enough to look into the files.
static constexpr auto timeToChoose = 120s;

Task<FileChoice::Answer> FileChoice::ask(QString asked, std::vector<FileFinder::Candidate> candidates,
                                         RequestScope scope) {
    throwIfStopped(scope.stop);
    if (!present) co_return Answer{Answer::Kind::unavailable, {}};
    auto waiting = scope->waits.begin();
    Question question{.id = QUuid::createUuid(), .asked = asked, .candidates = std::move(candidates)};
    Completion<Answer> answer;
    m_questions.push_back({question, answer});
    if (m_questions.size() == 1) showFirst();
    try {
        co_return co_await outcome(answer, scope.stop);
    } catch (...) {
        remove(question.id);
        throw;
    }
}

void FileChoice::showFirst() {
    auto& question = m_questions.front().question;
    // The time starts when a question is shown, so one that waited behind another still gets its
    // full 120 seconds.
    question.expiresAt = m_clock.now().addSecs(timeToChoose.count());
    m_expiry = m_clock.after(timeToChoose, [this, id = question.id] { decline(id); });
    present(question);
}

void FileChoice::choose(QUuid id, const FileFinder::Candidate& file) {
    auto asked = std::ranges::find(m_questions, id, [](const Asked& each) { return each.question.id; });
    if (asked == m_questions.end()) return;
    if (std::ranges::find(asked->question.candidates, file) == asked->question.candidates.end()) return decline(id);
    // Copied out first, because remove() erases the entry that `asked` points to.
    auto answer = asked->answer;
    remove(id);
    answer.finish({Answer::Kind::chosen, file});
}

void FileChoice::decline(QUuid id) {
    auto asked = std::ranges::find(m_questions, id, [](const Asked& each) { return each.question.id; });
    if (asked == m_questions.end()) return;
    auto answer = asked->answer;
    remove(id);
    answer.finish({Answer::Kind::declined, {}});
}

void FileChoice::remove(QUuid id) {
    // Must be worked out before the erasing, which changes the front. A question still in the
    // queue has no timer or window to clear.
    bool wasShown = !m_questions.empty() && m_questions.front().question.id == id;
    std::erase_if(m_questions, [&](const Asked& each) { return each.question.id == id; });
    if (!wasShown) return;
    m_expiry = {};
    if (dismiss) dismiss(id);
    if (!m_questions.empty()) showFirst();
}

} // namespace orvane
