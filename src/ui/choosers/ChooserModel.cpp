/*
 * Keeps the open questions as a stack and shows the last one asked. Closing the shown question
 * brings back the one below it with its remaining time, while closing a covered one leaves the
 * display alone.
 */
#include "ui/choosers/ChooserModel.h"

namespace orvane {

void ChooserModel::ask(Asked asked) {
    m_asked.push_back(std::move(asked));
    showNewest();
}

void ChooserModel::close(const QUuid& question) {
    // Has to be found out before the erasure, which changes what question() returns.
    bool isShown = this->question() == question;
    std::erase_if(m_asked, [&](const Asked& asked) { return asked.id == question; });
    if (isShown) showNewest();
}

std::optional<QUuid> ChooserModel::question() const {
    return isOpen() ? std::optional(m_asked.back().id) : std::nullopt;
}

void ChooserModel::showNewest() {
    if (!isOpen()) return endCountdown();
    // A copy, so that the texts remain after the last question has left m_asked.
    m_shown = m_asked.back();
    m_selected = -1;
    countDown(std::chrono::milliseconds(m_clock.now().msecsTo(m_shown.expiresAt)), m_shown.language);
    Q_EMIT changed();
    Q_EMIT selectedChanged();
}

void ChooserModel::select(int row) {
    if (!isOpen() || row < 0 || row >= m_shown.candidates.size()) return;
    if (std::exchange(m_selected, row) != row) Q_EMIT selectedChanged();
}

void ChooserModel::pick(int row) {
    if (!isOpen() || row < 0 || row >= m_shown.candidates.size()) return;
    // A copy, because the answer closes the chooser.
    auto choose = m_shown.choose;
    choose(row);
}

void ChooserModel::cancel() {
    auto id = question();
    if (id && onCancel) onCancel(*id);
}

} // namespace orvane
