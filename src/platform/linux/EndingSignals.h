// Ctrl+C, `kill` and the end of the session, as calls on the main thread. One for a program.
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
    // From now on these signals end nothing by themselves. With a limit the program has ended so many seconds after
    // one, whatever hangs.
    explicit EndingSignals(int limit = 0);
    // Calls the function for each, those that came before included.
    void watch(std::function<void()> function);

private:
    std::unique_ptr<QSocketNotifier> m_notifier;
};

} // namespace orvane
