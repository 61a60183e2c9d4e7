#include "ui/choosers/FileChooserModel.h"

#include "documents/FileNames.h"
#include "foundation/L10n.h"

#include <QLocale>

#include <algorithm>
#include <cmath>

namespace orvane {

void FileChooserModel::show(FileChoice::Question question, AppLanguage language) {
    m_questions.push_back({std::move(question), language});
    if (m_questions.size() == 1) showFirst();
}

void FileChooserModel::close(const QUuid& question) {
    if (!isOpen()) return;
    bool wasShown = m_questions.front().question.id == question;
    std::erase_if(m_questions, [&](const Asked& asked) { return asked.question.id == question; });
    if (wasShown) showFirst();
}

void FileChooserModel::showFirst() {
    m_selected = -1;
    m_shownAt = m_clock.now();
    m_ticker.end();
    Q_EMIT changed();
    if (isOpen()) tick();
}

void FileChooserModel::tick() {
    m_ticker = m_clock.after(250ms, [this] { tick(); });
    Q_EMIT ticked();
}

QString FileChooserModel::summary() const {
    if (!isOpen()) return {};
    const auto& [question, language] = m_questions.front();
    return L10n::format(L10n::Key::chooseFileMatches, language,
                        {qint64(question.candidates.size()), question.asked});
}

QVariantList FileChooserModel::candidates() const {
    QVariantList rows;
    if (!isOpen()) return rows;
    const auto& [question, language] = m_questions.front();
    std::vector<QString> names;
    for (const auto& file : question.candidates) names.push_back(file.name());
    auto shared = sharedStart(names);
    QLocale locale(language == AppLanguage::vi ? QLocale::Vietnamese : QLocale::English);
    for (const auto& file : question.candidates) {
        auto modified = file.modified.toLocalTime();
        auto day = locale.toString(modified.date(), QLocale::ShortFormat);
        rows.append(QVariantMap{
            {"path", file.path},
            {"start", shared},
            {"rest", file.name().sliced(shared.size())},
            {"detail", file.folder(m_home) + " · " + locale.formattedDataSize(file.size) + " · " + day},
            {"changed", L10n::format(L10n::Key::chooseFileAt, language,
                                     {day + " " + locale.toString(modified.time(), QLocale::ShortFormat)})}});
    }
    return rows;
}

int FileChooserModel::secondsLeft() const {
    if (!isOpen()) return 0;
    auto left = m_clock.now().msecsTo(m_questions.front().question.expiresAt);
    return std::max(0, int(std::ceil(double(left) / 1000)));
}

double FileChooserModel::fractionLeft() const {
    if (!isOpen()) return 0;
    const auto& end = m_questions.front().question.expiresAt;
    auto total = std::max<qint64>(1, m_shownAt.msecsTo(end));
    return std::clamp(double(m_clock.now().msecsTo(end)) / double(total), 0.0, 1.0);
}

void FileChooserModel::select(int row) {
    if (!isOpen() || row < 0 || row >= int(m_questions.front().question.candidates.size())) return;
    if (std::exchange(m_selected, row) != row) Q_EMIT changed();
}

void FileChooserModel::pick(int row) {
    if (!isOpen() || row < 0 || row >= int(m_questions.front().question.candidates.size()) || !onChoose)
        return;
    // Copies: the answer closes the chooser.
    auto id = m_questions.front().question.id;
    auto file = m_questions.front().question.candidates[size_t(row)];
    onChoose(id, file);
}

void FileChooserModel::cancel() {
    if (!isOpen() || !onCancel) return;
    auto id = m_questions.front().question.id;
    onCancel(id);
}

QString FileChooserModel::sharedStart(const std::vector<QString>& names) {
    if (names.size() < 2) return {};
    auto start = FileNames::withoutEnding(names.front());
    bool areSame = true;
    for (const auto& name : names) {
        auto stem = FileNames::withoutEnding(name);
        areSame = areSame && stem == start;
        while (!stem.startsWith(start)) start.chop(1);
    }
    if (areSame) return start;
    // Never within a word.
    while (!start.isEmpty() && start.back().isLetterOrNumber()) start.chop(1);
    return start;
}

} // namespace orvane
