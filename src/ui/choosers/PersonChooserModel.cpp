/*
 * Turns a question about people into rows with name, initials and a note for those that are open,
 * then hands it to the base class, which displays it and reports the picked row.
 */
#include "ui/choosers/PersonChooserModel.h"

#include "base/Text.h"
#include "foundation/L10n.h"
#include "ui/send/PreviewStyle.h"

namespace orvane {

void PersonChooserModel::show(const PersonChoice::Question& question, AppLanguage language) {
    QVariantList rows;
    for (const auto& one : question.candidates) {
        auto open = one.isOpen ? L10n::text(L10n::Key::choosePersonOpen, language) : QString();
        rows.append(QVariantMap{{"name", Text::revealed(one.name)},
                                {"initials", PreviewStyle::initials(one.name)},
                                {"detail", open}});
    }
    auto summary = L10n::format(L10n::Key::choosePersonMatches, language,
                                {qint64(question.candidates.size()), question.asked, question.place});
    // Holds its own copy of the question, since the pick comes later; pick() has already checked
    // the row's range.
    auto choose = [this, question](int row) {
        if (onChoose) onChoose(question.id, question.candidates[size_t(row)]);
    };
    ask({question.id, question.expiresAt, language, summary, rows, choose});
}

} // namespace orvane
