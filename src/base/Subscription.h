// Something that lasts as long as its holder keeps it: an observer's registration, a running timer.
#pragma once

#include <functional>
#include <utility>

namespace orvane {

class [[nodiscard]] Subscription {
public:
    Subscription() = default;
    explicit Subscription(std::function<void()> end) : m_end(std::move(end)) {}
    Subscription(Subscription&& other) noexcept : m_end(std::exchange(other.m_end, nullptr)) {}
    Subscription& operator=(Subscription&& other) noexcept {
        if (this != &other) {
            end();
            m_end = std::exchange(other.m_end, nullptr);
        }
        return *this;
    }
    ~Subscription() { end(); }

    void end() {
        if (auto end = std::exchange(m_end, nullptr)) end();
    }
    explicit operator bool() const { return bool(m_end); }

private:
    std::function<void()> m_end;
};

} // namespace orvane
