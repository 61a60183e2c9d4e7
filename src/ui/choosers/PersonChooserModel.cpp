#include "ui/choosers/PersonChooserModel.h"

#include "foundation/L10n.h"

#include <algorithm>
#include <cmath>

namespace orvane {

void PersonChooserModel::show(PersonChoice::Question question, AppLanguage language) {
    m_question = std::move(question);
    m_language = language;
    m_selected = -1;
    m_shownAt = m_clock.now();
    Q_EMIT changed();
    tick();
}

void PersonChooserModel::close() {
    m_ticker.end();
    m_question.reset();
    m_selected = -1;
    Q_EMIT changed();
}

void PersonChooserModel::tick() {
    m_ticker = m_clock.after(250ms, [this] { tick(); });
    Q_EMIT ticked();
}

QString PersonChooserModel::summary() const {
    if (!m_question) return {};
    return L10n::format(L10n::Key::choosePersonMatches, m_language,
                        {qint64(m_question->candidates.size()), m_question->asked, m_question->place});
}

QVariantList PersonChooserModel::candidates() const {
    QVariantList rows;
    if (!m_question) return rows;
    for (const auto& one : m_question->candidates)
        rows.append(QVariantMap{{"name", one.name}, {"isOpen", one.isOpen}});
    return rows;
}

int PersonChooserModel::secondsLeft() const {
    if (!m_question) return 0;
    return std::max(0, int(std::ceil(double(m_clock.now().msecsTo(m_question->expiresAt)) / 1000)));
}

double PersonChooserModel::fractionLeft() const {
    if (!m_question) return 0;
    auto total = std::max<qint64>(1, m_shownAt.msecsTo(m_question->expiresAt));
    return std::clamp(double(m_clock.now().msecsTo(m_question->expiresAt)) / double(total), 0.0, 1.0);
}

QString PersonChooserModel::expiresIn() const {
    return L10n::format(L10n::Key::previewExpiresIn, m_language, {secondsLeft()});
}

void PersonChooserModel::select(int row) {
    if (!m_question || row < 0 || row >= int(m_question->candidates.size()) || row == m_selected) return;
    m_selected = row;
    Q_EMIT changed();
}

void PersonChooserModel::pick(int row) {
    if (!m_question || row < 0 || row >= int(m_question->candidates.size()) || !onChoose) return;
    // Copies: the answer closes the chooser.
    auto id = m_question->id;
    auto candidate = m_question->candidates[size_t(row)];
    onChoose(id, candidate);
}

void PersonChooserModel::cancel() {
    if (!m_question || !onCancel) return;
    auto id = m_question->id;
    onCancel(id);
}

} // namespace orvane
