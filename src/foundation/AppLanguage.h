// The two languages of Orvane, with the fixed texts of each.
#pragma once

#include <QString>

#include <optional>

namespace orvane {

enum class AppLanguage { en, vi };

// Exactly "en" and "vi". Absent for any other text.
QString rawValue(AppLanguage language);
std::optional<AppLanguage> appLanguage(const QString& rawValue);

AppLanguage other(AppLanguage language);
QString displayName(AppLanguage language);
QString shortLabel(AppLanguage language);
// For the speech recogniser: its code for the language, and the wake call that it should expect.
QString whisperCode(AppLanguage language);
QString callPrompt(AppLanguage language);
// For the language model: the reminder follows the request, the rule is one of the rules.
QString replyReminder(AppLanguage language);
QString replyRule(AppLanguage language);

} // namespace orvane
