// The current language: stored, observable, announced as "orvaneLanguageChanged".
#pragma once

#include "base/NotificationCenter.h"
#include "base/Observable.h"
#include "base/Settings.h"
#include "foundation/AppLanguage.h"

namespace orvane {

class LanguageMode {
public:
    static constexpr const char* didChange = "orvaneLanguageChanged";

    LanguageMode(Settings& settings, NotificationCenter& notifications);

    AppLanguage language() const { return m_language.get(); }
    // Stores and announces before it returns. The kernel writes the change to the ledger. Main thread.
    void set(AppLanguage language);
    void toggle() { set(other(language())); }
    Subscription observe(std::function<void(const AppLanguage&)> observer) const;

    // The stored language, or English when nothing usable is stored. Any thread.
    static AppLanguage stored(const Settings& settings);

private:
    Settings& m_settings;
    NotificationCenter& m_notifications;
    Observable<AppLanguage> m_language;
};

} // namespace orvane
