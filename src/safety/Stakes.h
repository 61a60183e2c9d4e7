// What the texts around a control say is at stake, for controls whose own words do not tell: "Yes", "Let's go", "➤". Money,
// something that would be lost, or others who would get or see it.
//
//     if (auto stake = Stakes::in("Delete 3 files? They will be gone for good.", Stakes::Answer::other)) …
#pragma once

#include <QString>

#include <optional>

namespace orvane::Stakes {

enum class Kind { money, loss, others };

// "If you don't save, your changes are lost" is a matter for "No", and none for "Yes".
enum class Answer { yes, no, other };
Answer answer(const QString& label);

std::optional<Kind> in(const QString& text, Answer answer);

// "18.40 €", "CHF 312", "₸ 4 990": in any of the world's currencies.
bool namesMoney(const QString& text);
// The same text without its amounts.
QString withoutMoney(QString text);

} // namespace orvane::Stakes
