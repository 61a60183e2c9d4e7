// Delivers Ctrl+C, `kill` and the end of the session as calls on the main thread. One per program.
//
//     EndingSignals ending;
//     QApplication application(argc, argv);
//     ending.watch([&] { orvane.quit(); });
#pragma once

#include <QSocketNotifier>

#include <functional>
#include <memory>

namespace orvane {

class EndingSignals {
public:
    // From now on these signals do not end the program by themselves. With a limit, it ends at most so many seconds after
    // one, whatever hangs.
    explicit EndingSignals(int limit = 0);
    // Calls the function for each signal, earlier ones included.
    void watch(std::function<void()> function);

private:
    std::unique_ptr<QSocketNotifier> m_notifier;
};

} // namespace orvane
