// Stops an object's tasks when the object ends. A task checks this after each await, before it uses the object.
//
//     auto life = m_life.stop();
//     auto answer = co_await service.ask();
//     throwIfStopped(life);
#pragma once

#include <stop_token>

namespace orvane {

class Lifetime {
public:
    Lifetime() = default;
    ~Lifetime() { end(); }
    Lifetime(const Lifetime&) = delete;

    void end() { m_source.request_stop(); }
    std::stop_token stop() const { return m_source.get_token(); }

private:
    std::stop_source m_source;
};

} // namespace orvane
