// Carries events from a writer on any thread to one reader on the main thread. No event is lost. When the reader closes
// the stream, the writer is asked to stop.
//
//     auto [stream, sink] = makeEventStream<QString>();
//     sink.send("first");  sink.finish();
//     while (auto line = co_await stream.next()) print(*line);
//
// With a limit, a slow reader gets only the newest events, as for sound: `makeEventStream<Samples>(256)`.
#pragma once

#include "base/Task.h"

#include <deque>

namespace orvane {

template <class Event>
struct EventStreamState {
    std::mutex mutex;
    std::deque<Event> events;
    size_t mostEvents = SIZE_MAX;
    bool finished = false;
    std::exception_ptr error;
    std::optional<Completion<>> reader;
    std::stop_source stop;

    template <class Change>
    void change(Change apply) {
        std::optional<Completion<>> woken;
        {
            std::lock_guard lock(mutex);
            if (finished) return;
            apply();
            woken = std::exchange(reader, std::nullopt);
        }
        if (woken) woken->finish();
    }
};

// The writing end. Copies write into the same stream.
template <class Event>
class EventSink {
public:
    explicit EventSink(std::shared_ptr<EventStreamState<Event>> state) : m_state(std::move(state)) {}

    void send(Event event) const {
        m_state->change([&] {
            m_state->events.push_back(std::move(event));
            if (m_state->events.size() > m_state->mostEvents) m_state->events.pop_front();
        });
    }
    void finish() const {
        m_state->change([&] { m_state->finished = true; });
    }
    void fail(std::exception_ptr error) const {
        m_state->change([&] {
            m_state->finished = true;
            m_state->error = error;
        });
    }
    // Requested when the reader is gone.
    std::stop_token stop() const { return m_state->stop.get_token(); }

private:
    std::shared_ptr<EventStreamState<Event>> m_state;
};

// The reading end.
template <class Event>
class EventStream {
public:
    EventStream() = default;
    explicit EventStream(std::shared_ptr<EventStreamState<Event>> state) : m_state(std::move(state)) {}
    EventStream(EventStream&&) noexcept = default;
    EventStream& operator=(EventStream&& other) noexcept {
        if (this != &other) close();
        m_state = std::move(other.m_state);
        return *this;
    }
    ~EventStream() { close(); }

    // The next event; nothing once the writer has finished. Throws the writer's error after its last event,
    // and Cancelled when `stop` comes first.
    Task<std::optional<Event>> next(std::stop_token stop = {}) {
        auto state = m_state;
        while (true) {
            throwIfStopped(stop);
            Completion<> change;
            {
                std::lock_guard lock(state->mutex);
                if (!state->events.empty()) {
                    std::optional<Event> event(std::move(state->events.front()));
                    state->events.pop_front();
                    co_return event;
                }
                if (state->error) std::rethrow_exception(state->error);
                if (state->finished) co_return std::nullopt;
                state->reader = change;
            }
            co_await outcome(change, stop);
        }
    }

    // Asks the writer to stop.
    void close() {
        if (auto state = std::exchange(m_state, nullptr)) state->stop.request_stop();
    }

private:
    std::shared_ptr<EventStreamState<Event>> m_state;
};

template <class Event>
std::pair<EventStream<Event>, EventSink<Event>> makeEventStream(size_t mostEvents = SIZE_MAX) {
    auto state = std::make_shared<EventStreamState<Event>>();
    state->mostEvents = mostEvents;
    return {EventStream<Event>(state), EventSink<Event>(state)};
}

} // namespace orvane
