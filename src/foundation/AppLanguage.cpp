#include "foundation/AppLanguage.h"

namespace orvane {

static QString pick(AppLanguage language, const char* english, const char* vietnamese) {
    return language == AppLanguage::en ? english : vietnamese;
}

QString rawValue(AppLanguage language) { return pick(language, "en", "vi"); }

std::optional<AppLanguage> appLanguage(const QString& rawValue) {
    if (rawValue == "en") return AppLanguage::en;
    if (rawValue == "vi") return AppLanguage::vi;
    return std::nullopt;
}

AppLanguage other(AppLanguage language) {
    return language == AppLanguage::en ? AppLanguage::vi : AppLanguage::en;
}

QString displayName(AppLanguage language) { return pick(language, "English", "Tiếng Việt"); }
QString shortLabel(AppLanguage language) { return pick(language, "EN", "VI"); }
QString whisperCode(AppLanguage language) { return rawValue(language); }
QString callPrompt(AppLanguage language) { return pick(language, "Hey Orvane.", "Orvane ơi."); }

QString replyReminder(AppLanguage language) {
    return pick(language, "(Answer in English.)", "(Trả lời bằng tiếng Việt.)");
}

QString replyRule(AppLanguage language) {
    return pick(language,
                "Always write the final_answer text in English, whatever language the question, memories or "
                "tool results are in.",
                "Always write the final_answer text in Vietnamese (tiếng Việt, with full diacritics), "
                "whatever language the question, memories or tool results are in.");
}

} // namespace orvane
