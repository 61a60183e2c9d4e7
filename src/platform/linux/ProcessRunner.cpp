#include "platform/linux/ProcessRunner.h"

#include "base/Descriptor.h"
#include "platform/linux/ChildProcess.h"

#include <QSocketNotifier>

#include <csignal>
#include <fcntl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace orvane {

namespace {

constexpr Duration timeToObey = 500ms;

// One command from its start to the last byte it wrote. Its group does not outlive this object.
class Child {
public:
    Child(const Command& command, Clock& clock)
        : m_clock(clock),
          m_outputLimit(command.outputLimit),
          m_output(start(command)),
          m_outputReady(m_output.fd, QSocketNotifier::Read),
          m_exitReady(m_exit.fd, QSocketNotifier::Read) {
        QObject::connect(&m_outputReady, &QSocketNotifier::activated, [this] { read(); });
        QObject::connect(&m_exitReady, &QSocketNotifier::activated, [this] { finish(); });
    }

    ~Child() {
        if (!m_reaped) reap();
    }

    int group() const { return m_pid; }
    // Both complete when the command ends, and each is awaited once.
    Completion<> ended, gone;
    Ended result;

    // Asks the process group to end, and kills it if it does not.
    void end() {
        if (m_reaped || m_force) return;
        ::kill(-m_pid, SIGTERM);
        m_force = m_clock.after(timeToObey, [this] { ::kill(-m_pid, SIGKILL); });
    }

private:
    // Returns the end of the pipe from which the output is read.
    int start(const Command& command) {
        int pipe[2];
        if (::pipe2(pipe, O_CLOEXEC) != 0) throw Error::fromErrno("Could not start " + command.program);
        Descriptor output(pipe[0]), writing(pipe[1]);
        ::fcntl(output.fd, F_SETFL, O_NONBLOCK);

        m_pid = startChild(command, writing.fd);
        m_exit = Descriptor(int(::syscall(SYS_pidfd_open, m_pid, 0)));
        if (m_exit.fd < 0) {
            auto error = Error::fromErrno("Could not watch " + command.program);
            reap();
            throw error;
        }
        return output.release();
    }

    void read() {
        char piece[65536];
        while (result.output.size() < m_outputLimit) {
            auto wanted = std::min<qint64>(sizeof piece, m_outputLimit - result.output.size());
            auto count = ::read(m_output.fd, piece, size_t(wanted));
            if (count < 0 && errno == EINTR) continue;
            if (count < 0 && errno == EAGAIN) return;
            if (count <= 0) break;
            result.output.append(piece, count);
        }
        m_outputReady.setEnabled(false);
        if (result.output.size() >= m_outputLimit) end();
    }

    void finish() {
        reap();
        // Reads what the command wrote last. The rest of its group is dead and writes no more.
        if (m_outputReady.isEnabled()) read();
        m_outputReady.setEnabled(false);
        m_exitReady.setEnabled(false);
        m_force.end();
        ended.finish();
        gone.finish();
    }

    // Kills the group before waiting for its first process: until then, the system cannot reuse the group's number.
    void reap() {
        ::kill(-m_pid, SIGKILL);
        int status = 0;
        while (::waitpid(m_pid, &status, 0) < 0 && errno == EINTR) {
        }
        m_reaped = true;
        result.status = WIFSIGNALED(status) ? WTERMSIG(status) : WEXITSTATUS(status);
    }

    Clock& m_clock;
    qint64 m_outputLimit;
    int m_pid = 0;
    bool m_reaped = false;
    // Readable once the command has ended.
    Descriptor m_exit;
    Descriptor m_output;
    QSocketNotifier m_outputReady;
    QSocketNotifier m_exitReady;
    Subscription m_force;
};

} // namespace

ProcessRunner::~ProcessRunner() {
    for (int group : *m_groups) ::kill(-group, SIGKILL);
}

Task<Ended> ProcessRunner::run(Command command, std::stop_token stop) {
    throwIfStopped(stop);
    auto groups = m_groups;
    Child child(command, m_clock);
    groups->insert(child.group());
    Subscription leave([groups, &child] { groups->erase(child.group()); });
    auto late = m_clock.after(command.timeLimit, [&child] {
        child.result.timedOut = true;
        child.end();
    });

    bool stopped = false;
    try {
        co_await outcome(child.ended, stop);
    } catch (const Cancelled&) {
        stopped = true;
    }
    if (stopped) {
        child.end();
        co_await child.gone;
        throw Cancelled();
    }
    co_return std::move(child.result);
}

} // namespace orvane
