/*
 * Turns a question about files into rows for the chooser and collects their pictures by path.
 * show() builds the rows, asks the question and then requests a picture for each candidate;
 * addPicture() adds each one as it arrives.
 */
#include "ui/choosers/FileChooserModel.h"

#include "base/Text.h"
#include "documents/FileNames.h"
#include "foundation/Figures.h"
#include "foundation/L10n.h"
#include "ui/send/FileIcon.h"

namespace orvane {

void FileChooserModel::show(const FileChoice::Question& question, AppLanguage language) {
    auto summary = L10n::format(L10n::Key::chooseFileMatches, language,
                                {qint64(question.candidates.size()), question.asked});
    // Captures the question by value, because the answer comes after show() has returned. The row
    // indexes the same candidates from which the rows were built.
    auto choose = [this, question](int row) {
        if (onChoose) onChoose(question.id, question.candidates[size_t(row)]);
    };
    // The pictures of a covered question are needed again.
    if (!isOpen()) m_pictures.clear();
    // After this call isOpen() is true, so the check above has to come first.
    ask({question.id, question.expiresAt, language, summary, rows(question, language), choose});
    Q_EMIT picturesChanged();
    for (const auto& file : question.candidates) {
        if (onNeedsPicture) onNeedsPicture(file.path);
    }
}

QVariantList FileChooserModel::rows(const FileChoice::Question& question, AppLanguage language) const {
    std::vector<QString> names;
    for (const auto& file : question.candidates) names.push_back(file.name());
    // A beginning of every name, so slicing it off below stays in range. For a single file it is
    // empty, and "rest" is the whole name.
    auto shared = sharedStart(names);
    QVariantList rows;
    for (const auto& file : question.candidates) {
        auto modified = file.modified.toLocalTime();
        auto day = Figures::day(modified.date(), language);
        auto size = Figures::size(file.size, 0, language);
        rows.append(
            QVariantMap{{"path", file.path},
                        {"name", Text::revealed(file.name())},
                        {"icon", FileIcon::icon(file.path, file.name())},
                        {"start", Text::revealed(shared)},
                        {"rest", Text::revealed(file.name().sliced(shared.size()))},
                        {"detail", file.folder(m_home) + " · " + size + " · " + day},
                        {"changed", L10n::format(L10n::Key::chooseFileAt, language,
                                                 {day + " " + Figures::time(modified.time(), language)})}});
    }
    return rows;
}

void FileChooserModel::addPicture(const QString& path, const QImage& picture) {
    m_pictures[path] = picture;
    Q_EMIT picturesChanged();
}

QString FileChooserModel::sharedStart(const std::vector<QString>& names) {
    if (names.size() < 2) return {};
    auto start = FileNames::withoutEnding(names.front());
    // Tells equal names from names where one merely begins with the other. "Plan.pdf" and
    // "Plan.docx" give "Plan", but "Plan" and "Planning" give nothing, because the loop below
    // removes the unfinished word.
    bool areSame = true;
    for (const auto& name : names) {
        auto stem = FileNames::withoutEnding(name);
        areSame = areSame && stem == start;
        while (!stem.startsWith(start)) start.chop(1);
    }
    // "Report 2023.pdf" and "Report 2024.pdf" share "Report 202" at this point, which the loop
    // below cuts back to "Report ".
    if (areSame) return start;
    // The shared start never ends within a word.
    while (!start.isEmpty() && start.back().isLetterOrNumber()) start.chop(1);
    return start;
}

} // namespace orvane
