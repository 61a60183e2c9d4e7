// The microphone through the sound server. A thread of its own waits for its sound.
#pragma once

#include "base/Worker.h"
#include "platform/Microphone.h"
#include "platform/linux/EchoCanceller.h"

#include <QObject>

#include <thread>

namespace orvane {

class LinuxMicrophone : public Microphone {
public:
    explicit LinuxMicrophone(EchoCanceller& canceller) : m_canceller(canceller) {}
    ~LinuxMicrophone() override;

    Task<bool> exists() override;
    Task<> start(Options options, Listener listener) override;
    void stop() override;

private:
    // Lets sound through until it is closed; then nobody is being told any more.
    struct Door {
        std::mutex mutex;
        bool isOpen = true;
    };

    // The thread's work.
    void listen(const Options& options, const Listener& listener, const Completion<>& started,
                std::stop_token stop);

    EchoCanceller& m_canceller;
    std::shared_ptr<Door> m_door;
    // After a stop it still tidies up, which the main thread does not wait for: the next one does.
    std::jthread m_thread;
    // What the thread has queued on it goes with it.
    QObject m_mainThread;
    Worker m_looking{"microphones"};
};

} // namespace orvane
