#include "platform/linux/ThemeSounds.h"

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include <canberra.h>

namespace orvane {

using namespace std::chrono_literals;

namespace {

// The library loads and unloads its drivers as sounds begin and end, and crashes if two threads do so at once.
std::mutex s_drivers;

class Sound : public std::enable_shared_from_this<Sound> {
public:
    Sound(const QString& name, bool repeats) : m_name(name.toUtf8()), m_repeats(repeats) {}

    void start() {
        std::thread([self = shared_from_this()] { self->run(); }).detach();
    }
    // Does not wait for the thread.
    void end() {
        std::lock_guard lock(m_mutex);
        m_isEnded = true;
        m_changed.notify_all();
    }

private:
    static void close(ca_context* context) {
        std::lock_guard lock(s_drivers);
        ca_context_destroy(context);
    }
    using Context = std::unique_ptr<ca_context, void (*)(ca_context*)>;

    void run() {
        Context context{nullptr, close};
        while (!m_isEnded) {
            if (!context) {
                ca_context* fresh = nullptr;
                ca_context_create(&fresh);
                context.reset(fresh);
            }
            int result = playOnce(context.get());
            if (!m_repeats || result == CA_ERROR_NOTFOUND) return;
            if (result == CA_SUCCESS) continue;
            // No sound service runs right after login or during its update. The library does not reconnect, so we open it anew.
            context.reset();
            std::unique_lock lock(m_mutex);
            m_changed.wait_for(lock, 1s, [this] { return m_isEnded.load(); });
        }
    }

    // Returns when the sound is over or end() was called. Closing the library then silences it.
    int playOnce(ca_context* context) {
        if (!context) return CA_ERROR_OOM;
        m_result.reset();
        ca_proplist* properties = nullptr;
        ca_proplist_create(&properties);
        ca_proplist_sets(properties, CA_PROP_EVENT_ID, m_name);
        if (m_repeats) ca_proplist_sets(properties, CA_PROP_MEDIA_ROLE, "alarm");
        auto* self = new std::shared_ptr(shared_from_this());
        int begun = [&] {
            std::lock_guard lock(s_drivers);
            return ca_context_play_full(context, 0, properties, heard, self);
        }();
        ca_proplist_destroy(properties);
        if (begun != CA_SUCCESS) {
            delete self;
            return begun;
        }
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [this] { return m_isEnded || m_result; });
        return m_result.value_or(CA_SUCCESS);
    }

    // The library calls this in a thread of its own.
    static void heard(ca_context*, uint32_t, int result, void* data) {
        std::unique_ptr<std::shared_ptr<Sound>> self(static_cast<std::shared_ptr<Sound>*>(data));
        auto& sound = **self;
        std::lock_guard lock(sound.m_mutex);
        sound.m_result = result;
        sound.m_changed.notify_all();
    }

    const QByteArray m_name;
    const bool m_repeats;
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::atomic<bool> m_isEnded = false;
    std::optional<int> m_result;
};

} // namespace

Subscription ThemeSounds::loop(const QString& name) {
    auto sound = std::make_shared<Sound>(name, true);
    sound->start();
    return Subscription([sound] { sound->end(); });
}

void ThemeSounds::play(const QString& name) { std::make_shared<Sound>(name, false)->start(); }

} // namespace orvane
