// One outcome that arrives later: a callback's answer, a worker's result. Finished from any thread, awaited
// once on the main thread; the first outcome counts, later ones are dropped.
//
//     Completion<QString> answer;
//     service.ask([answer](QString text) { answer.finish(text); });
//     QString text = co_await outcome(answer, stop);
#pragma once

#include <QCoreApplication>

#include <coroutine>
#include <exception>
#include <memory>
#include <mutex>
#include <optional>
#include <variant>

namespace orvane {

template <class T = void>
class Completion {
    using Value = std::conditional_t<std::is_void_v<T>, std::monostate, T>;

public:
    // Both say whether this outcome was the first.
    bool finish(Value value = {}) const { return m_state->settle(std::move(value)); }
    bool fail(std::exception_ptr error) const { return m_state->settle(std::move(error)); }
    bool isDone() const {
        std::lock_guard lock(m_state->mutex);
        return m_state->done;
    }

    bool await_ready() const { return false; }
    bool await_suspend(std::coroutine_handle<> waiting) const {
        std::lock_guard lock(m_state->mutex);
        if (m_state->done) return false;
        m_state->waiting = waiting;
        return true;
    }
    T await_resume() const {
        if (m_state->error) std::rethrow_exception(m_state->error);
        if constexpr (!std::is_void_v<T>) return std::move(*m_state->value);
    }

private:
    struct State {
        std::mutex mutex;
        bool done = false;
        std::optional<Value> value;
        std::exception_ptr error;
        std::coroutine_handle<> waiting;

        template <class Outcome>
        bool settle(Outcome outcome) {
            std::coroutine_handle<> resumed;
            {
                std::lock_guard lock(mutex);
                if (done) return false;
                done = true;
                if constexpr (std::is_same_v<Outcome, std::exception_ptr>) {
                    error = std::move(outcome);
                } else {
                    value = std::move(outcome);
                }
                resumed = std::exchange(waiting, nullptr);
            }
            if (resumed) {
                QMetaObject::invokeMethod(
                    QCoreApplication::instance(), [resumed] { resumed.resume(); }, Qt::QueuedConnection);
            }
            return true;
        }
    };
    std::shared_ptr<State> m_state = std::make_shared<State>();
};

} // namespace orvane
