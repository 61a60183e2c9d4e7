// The two languages of Orvane, and what is fixed for each.
#pragma once

#include <QString>

#include <optional>

namespace orvane {

enum class AppLanguage { en, vi };

// "en" and "vi", exactly; nothing for any other text.
QString rawValue(AppLanguage language);
std::optional<AppLanguage> appLanguage(const QString& rawValue);

AppLanguage other(AppLanguage language);
QString displayName(AppLanguage language);
QString shortLabel(AppLanguage language);
// For the speech recogniser: its code for the language, and the call by name that it is to expect.
QString whisperCode(AppLanguage language);
QString callPrompt(AppLanguage language);
// For the language model: stands after the request, and among the rules.
QString replyReminder(AppLanguage language);
QString replyRule(AppLanguage language);

} // namespace orvane
