// The system log: stderr and, if it runs, the journal. A message begins with a tag that names its writer. Text from the
// person is marked private and shows only while a debugging switch is set. Any thread.
//
//     OrvaneLog::ui.info("[Chat] Busy; waiting (" + QString::number(count) + "): '" + personal(text) + "'");
#pragma once

#include <QString>

#include <chrono>

namespace orvane {

// For the person's words, file names, addresses and typed text: logs "‹private›" unless ORVANE_LOG_PRIVATE is set.
QString personal(const QString& text);

class OrvaneLog {
public:
    // Shown only while ORVANE_LOG_DEBUG is set.
    void debug(const QString& message) const;
    void info(const QString& message) const;
    void warning(const QString& message) const;
    // For what must never happen, such as a ledger that cannot be written.
    void fault(const QString& message) const;

    // Measures a duration, and logs it for debugging when the interval is destroyed:
    //     auto step = OrvaneLog::model.interval("model.step");
    class Interval;
    [[nodiscard]] Interval interval(const char* name) const;

    // Sends the messages of Qt and of our lower floors to this log too, under "app". main() calls it once.
    static void takeQtMessages();
    // For programs that people read on a terminal: stderr gets only warnings, the journal still gets everything. No effect
    // while ORVANE_LOG_DEBUG is set.
    static void leaveTerminalToProgram();

    static const OrvaneLog kernel, model, voice, phantom, automation, ui, app;

private:
    constexpr explicit OrvaneLog(const char* category) : m_category(category) {}
    const char* m_category;
};

class OrvaneLog::Interval {
public:
    Interval(const OrvaneLog& log, const char* name) : m_log(log), m_name(name) {}
    Interval(const Interval&) = delete;
    ~Interval();

private:
    const OrvaneLog& m_log;
    const char* m_name;
    std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
};

} // namespace orvane
