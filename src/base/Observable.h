// A value that others can watch. Main thread.
#pragma once

#include "base/Signal.h"

namespace orvane {

template <class T>
class Observable {
public:
    Observable() = default;
    explicit Observable(T initial) : m_value(std::move(initial)) {}

    const T& get() const { return m_value; }

    // Stores the value, then tells the observers, all before it returns. The same value again is no change.
    void set(T value) {
        if constexpr (requires { m_value == value; }) {
            if (m_value == value) return;
        }
        m_value = std::move(value);
        m_changed.send(m_value);
    }

    // For a change inside a larger value: `update([](State& state) { state.phase = Phase::Idle; })`.
    template <class Change>
    void update(Change change) {
        T value = m_value;
        change(value);
        set(std::move(value));
    }

    Subscription observe(std::function<void(const T&)> observer) const {
        return m_changed.connect(std::move(observer));
    }

private:
    T m_value{};
    Signal<T> m_changed;
};

} // namespace orvane
