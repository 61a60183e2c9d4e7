/*
 * Runs queued functions one at a time, in order, on a thread that ends with its Worker. The queue
 * and the ending flag change under m_mutex, which work() releases while a function runs.
 */
#include "base/Worker.h"

#include <future>

#include <pthread.h>

namespace orvane {

// m_thread is declared last, so the mutex and queue exist before work() uses them.
Worker::Worker(const char* name) : m_name(name), m_thread([this] { work(); }) {}

Worker::~Worker() {
    {
        std::lock_guard lock(m_mutex);
        m_ending = true;
    }
    m_wake.notify_one();
    m_thread.join();
}

void Worker::post(std::function<void()> function) {
    {
        std::lock_guard lock(m_mutex);
        m_queue.push_back(std::move(function));
    }
    m_wake.notify_one();
}

void Worker::drain() {
    std::promise<void> reached;
    post([&reached] { reached.set_value(); });
    reached.get_future().wait();
}

void Worker::work() {
    pthread_setname_np(pthread_self(), QByteArray(m_name).left(15).constData());
    std::unique_lock lock(m_mutex);
    while (true) {
        m_wake.wait(lock, [this] { return m_ending || !m_queue.empty(); });
        if (m_queue.empty()) return;
        auto next = std::move(m_queue.front());
        m_queue.pop_front();
        lock.unlock();
        next();
        // Destroys the captures while unlocked, since a destructor among them may call post().
        next = nullptr;
        lock.lock();
    }
}

} // namespace orvane
