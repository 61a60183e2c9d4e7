#include "platform/linux/EndingSignals.h"

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace orvane {

static int signalPipe[2];
static int secondsLeft;

// Uses a handler, because the programs that Orvane starts would inherit ignored or blocked signals.
EndingSignals::EndingSignals(int limit) {
    secondsLeft = limit;
    if (pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
    struct sigaction action {};
    action.sa_handler = [](int) {
        alarm(unsigned(secondsLeft));
        [[maybe_unused]] auto written = write(signalPipe[1], "", 1);
    };
    for (int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
    action.sa_handler = [](int) { _exit(0); };
    sigaction(SIGALRM, &action, nullptr);
}

void EndingSignals::watch(std::function<void()> function) {
    m_notifier = std::make_unique<QSocketNotifier>(signalPipe[0], QSocketNotifier::Read);
    QObject::connect(m_notifier.get(), &QSocketNotifier::activated, m_notifier.get(),
                     [function = std::move(function)] {
                         char byte;
                         while (read(signalPipe[0], &byte, 1) > 0) function();
                     });
}

} // namespace orvane
