// The system log. A message begins with a tag that names its writer; what comes from the person is marked
// private and shows only while a debugging switch is set.
//
//     OrvaneLog::ui.info("[Chat] Busy; waiting (" + QString::number(count) + "): '" + personal(text) + "'");
#pragma once

#include <QString>

namespace orvane {

// Words, file names, addresses and typed text of the person: "‹private›" in the log, unless
// ORVANE_LOG_PRIVATE is set.
QString personal(const QString& text);

class OrvaneLog {
public:
    void debug(const QString& message) const;
    void info(const QString& message) const;
    void warning(const QString& message) const;
    // For what must never happen, such as a ledger that cannot be written.
    void fault(const QString& message) const;

    static const OrvaneLog kernel, model, voice, phantom, automation, ui, app;

private:
    constexpr explicit OrvaneLog(const char* category) : m_category(category) {}
    const char* m_category;
};

} // namespace orvane
