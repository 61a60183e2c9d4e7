#include "foundation/LanguageMode.h"

namespace orvane {

static constexpr const char* settingsKey = "orvane.language.mode";

LanguageMode::LanguageMode(Settings& settings, NotificationCenter& notifications)
    : m_settings(settings), m_notifications(notifications), m_language(stored(settings)) {}

void LanguageMode::set(AppLanguage language) {
    if (language == m_language.get()) return;
    m_settings.set(settingsKey, rawValue(language));
    m_language.set(language);
    m_notifications.post(didChange, {{"language", rawValue(language)}});
}

Subscription LanguageMode::observe(std::function<void(const AppLanguage&)> observer) const {
    return m_language.observe(std::move(observer));
}

AppLanguage LanguageMode::stored(const Settings& settings) {
    return appLanguage(settings.text(settingsKey).value_or("")).value_or(AppLanguage::en);
}

} // namespace orvane
