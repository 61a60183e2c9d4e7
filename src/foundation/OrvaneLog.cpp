#include "foundation/OrvaneLog.h"

#include <QDateTime>

#include <atomic>

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace orvane {

namespace {

// The journal's priorities.
enum Priority { critical = 2, warning = 4, info = 6, debug = 7 };

bool isSet(const char* variable) { return !qEnvironmentVariableIsEmpty(variable); }

// The journal's own socket, which keeps our fields separate. Not connected when no journal runs.
class Journal {
public:
    Journal() : m_socket(socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0)) {
        sockaddr_un address{AF_UNIX, "/run/systemd/journal/socket"};
        m_runs = connect(m_socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    }

    void write(Priority priority, const char* category, const QByteArray& message) const {
        if (!m_runs) return;
        // The journal's format for values with line breaks: first the length in eight bytes, the lowest first.
        quint64 length = quint64(message.size());
        QByteArray entry = "PRIORITY=" + QByteArray::number(priority)
                           + "\nSYSLOG_IDENTIFIER=orvane\nSUBSYSTEM=com.orvane.os\nCATEGORY=" + category
                           + "\nMESSAGE\n";
        for (int i = 0; i < 8; ++i) entry += char(length >> (8 * i));
        entry += message + "\n";
        send(m_socket, entry.constData(), size_t(entry.size()), MSG_NOSIGNAL | MSG_DONTWAIT);
    }

    // Whether stderr leads to the journal too. Otherwise each message would appear there twice.
    bool takesStderr() const {
        struct stat target;
        if (!m_runs || fstat(STDERR_FILENO, &target) != 0) return false;
        return qEnvironmentVariable("JOURNAL_STREAM")
               == QString("%1:%2").arg(quint64(target.st_dev)).arg(quint64(target.st_ino));
    }

private:
    int m_socket;
    bool m_runs;
};

bool showsDebug() {
    static const bool shows = isSet("ORVANE_LOG_DEBUG");
    return shows;
}

std::atomic<bool> onlyWarnings = false;

void write(Priority priority, const char* category, const QString& message) {
    static const Journal journal;
    static const bool toStderr = !journal.takesStderr();
    auto text = message.toUtf8();
    journal.write(priority, category, text);
    if (!toStderr || (onlyWarnings && priority > Priority::warning)) return;
    // Indents further lines, so that none looks like a message of its own.
    text.replace("\n", "\n    ");
    auto line = QTime::currentTime().toString("HH:mm:ss.zzz ").toUtf8() + category
                + (priority == critical  ? " FAULT "
                   : priority == warning ? " warning "
                                         : " ")
                + text + "\n";
    // One write call for each line, so that threads do not mix their output.
    [[maybe_unused]] auto written = ::write(STDERR_FILENO, line.constData(), size_t(line.size()));
}

} // namespace

QString personal(const QString& text) {
    static const bool shown = isSet("ORVANE_LOG_PRIVATE");
    return shown ? text : "‹private›";
}

constinit const OrvaneLog OrvaneLog::kernel("kernel");
constinit const OrvaneLog OrvaneLog::model("model");
constinit const OrvaneLog OrvaneLog::voice("voice");
constinit const OrvaneLog OrvaneLog::phantom("phantom");
constinit const OrvaneLog OrvaneLog::automation("automation");
constinit const OrvaneLog OrvaneLog::ui("ui");
constinit const OrvaneLog OrvaneLog::app("app");

void OrvaneLog::debug(const QString& message) const {
    if (showsDebug()) write(Priority::debug, m_category, message);
}
void OrvaneLog::info(const QString& message) const { write(Priority::info, m_category, message); }
void OrvaneLog::warning(const QString& message) const { write(Priority::warning, m_category, message); }
void OrvaneLog::fault(const QString& message) const { write(Priority::critical, m_category, message); }

OrvaneLog::Interval OrvaneLog::interval(const char* name) const { return Interval(*this, name); }

OrvaneLog::Interval::~Interval() {
    if (!showsDebug()) return;
    std::chrono::duration<double, std::milli> passed = std::chrono::steady_clock::now() - m_start;
    m_log.debug(QString("[%1] %2 ms").arg(m_name).arg(passed.count(), 0, 'f', 1));
}

void OrvaneLog::leaveTerminalToProgram() { onlyWarnings = !showsDebug(); }

void OrvaneLog::takeQtMessages() {
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString& message) {
        switch (type) {
        case QtDebugMsg:
            return app.debug("[Qt] " + message);
        case QtInfoMsg:
            return app.info("[Qt] " + message);
        case QtWarningMsg:
            return app.warning("[Qt] " + message);
        case QtCriticalMsg:
        case QtFatalMsg:
            return app.fault("[Qt] " + message);
        }
    });
}

} // namespace orvane
