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
    // Lets sound through until it is closed. After that, the listener is not called any more.
    struct Door {
        std::mutex mutex;
        bool isOpen = true;
    };

    // Runs on m_thread.
    void listen(const Options& options, const Listener& listener, const Completion<>& started,
                std::stop_token stop);

    EchoCanceller& m_canceller;
    std::shared_ptr<Door> m_door;
    // After a stop the thread still tidies up. The next thread waits for that, not the main thread.
    std::jthread m_thread;
    // Its end drops what the thread has queued for the main thread.
    QObject m_mainThread;
    Worker m_looking{"microphones"};
};

} // namespace orvane
