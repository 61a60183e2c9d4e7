// The microphone through the sound server. A thread of its own waits for its sound.
#pragma once

#include "platform/Microphone.h"

#include <QObject>

#include <thread>

namespace orvane {

class LinuxMicrophone : public Microphone {
public:
    ~LinuxMicrophone() override { stop(); }

    Task<> start(Options options, Listener listener) override;
    void stop() override;

    // What is played into this output, the echo canceller takes out of the microphone again. It is there while the
    // microphone runs with voice processing.
    static constexpr auto cancelledOutput = "orvane_speaker";

private:
    // The thread's work.
    void listen(const Options& options, const Listener& listener, const Completion<>& started,
                std::stop_token stop);

    std::jthread m_thread;
    // What the thread has queued on it goes with it.
    QObject m_mainThread;
};

} // namespace orvane
