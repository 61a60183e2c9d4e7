// Keeps Orvane from taking the screen while the person uses it. Ask here before bringing an app to the front or pressing
// keys in it: the work goes on at once if the person rests, else the island asks them. Main thread.
//
//     auto write = [=] { return typeInFront(field, text); };
//     bool typed = co_await arbitrator.withTemporaryFocus<bool>({.app = mail, .reason = "type text"}, write, scope);
#pragma once

#include "base/Lifetime.h"
#include "base/Observable.h"
#include "platform/Borrowed.h"
#include "request/RequestScope.h"

#include <QUuid>

namespace orvane {

// The person went on using the screen.
class FocusError : public Error {
public:
    explicit FocusError(const QString& app)
        : Error("Paused \"" + app + "\" because you are actively using the screen.") {}
};

// Keys and clicks could reach another window than the one that was looked at.
class UnclearWindow : public FocusError {
public:
    explicit UnclearWindow(const QString& app) : FocusError(app) {
        description = app + " has several windows, and the one that was looked at did not come to the front.";
    }
};

class FocusArbitrator {
public:
    struct PendingRequest {
        QUuid id;
        QString targetAppName;
        QString reason;
        bool operator==(const PendingRequest&) const = default;
    };
    // The others are as for Borrowed::Loan.
    struct Borrow {
        App app;
        // "send approved message"
        QString reason;
        std::optional<quint64> window;
        bool staysBehind = false;
        std::optional<ElementHandle> menu{};
        // Throws if the app does not show what the work is for. Asked again after the wait for the person.
        std::function<Task<>()> check{};
    };

    FocusArbitrator(Platform computer, Clock& clock) : m_computer(computer), m_clock(clock) {}

    // The question that the island asks the person. An answer counts only for that question.
    const Observable<std::optional<PendingRequest>>& pendingRequest() const { return m_pending; }
    void allowPending() { answer(true); }
    void denyPending() { answer(false); }

    // True when Orvane may take the screen now; false when the person said no or did not pause in time.
    Task<bool> awaitUserYield(QString targetAppName, QString reason, RequestScope scope);

    // Runs the work while the app is in front, and gives the focus back whatever becomes of it. Throws FocusError when
    // the person does not yield.
    template <class T>
    Task<T> withTemporaryFocus(Borrow borrow, std::function<Task<T>()> work, RequestScope scope);

    // Counts the work of putting the screen back, so that a program can wait for it before it ends. `waitUntilPutBack`
    // returns false if some is left after the limit.
    Subscription beginPuttingBack() const { return m_work.begin(); }
    Task<bool> waitUntilPutBack(Duration limit) const { return m_work.waitUntilIdle(m_clock, limit); }

    // Finds out anew which window the request looked at last. Call it before keys or clicks, which go to no other.
    Task<> findLooked(RequestScope scope) const;
    // The app's window (Window::id) that this most likely is; nothing if the app has no other.
    static std::optional<quint64> lookedWindow(const Platform& computer, const App& app,
                                               const RequestScope& scope);
    // Whether that window is certain, and no other one of the app lies above it.
    bool showsLooked(const App& app, const RequestScope& scope) const;

    // Whether keys and clicks may go to whatever is in front.
    bool canPostGlobalInput() const;

private:
    Task<std::shared_ptr<Borrowed>> take(Borrow borrow, RequestScope scope);
    Task<std::shared_ptr<Borrowed>> takeLooked(Borrowed::Loan loan, RequestScope scope);
    bool isLookedOnTop(const App& app, const RequestScope& scope) const;
    void answer(bool allow);

    Platform m_computer;
    Clock& m_clock;
    Observable<std::optional<PendingRequest>> m_pending;
    std::optional<std::pair<QUuid, bool>> m_answer;
    Activity m_work;
    Lifetime m_life;
    const Borrowed::Screen m_screen{m_computer, m_clock, {}, m_life.stop()};
};

template <class T>
Task<T> FocusArbitrator::withTemporaryFocus(Borrow borrow, std::function<Task<T>()> work,
                                            RequestScope scope) {
    auto running = m_work.begin();
    auto borrowed = co_await take(std::move(borrow), scope);
    std::exception_ptr failure;
    std::conditional_t<std::is_void_v<T>, std::monostate, std::optional<T>> result;
    try {
        if constexpr (std::is_void_v<T>) {
            co_await work();
        } else {
            result = co_await work();
        }
    } catch (...) {
        failure = std::current_exception();
    }
    co_await borrowed->giveBack();
    if (failure) std::rethrow_exception(failure);
    if constexpr (!std::is_void_v<T>) co_return std::move(*result);
}

} // namespace orvane
