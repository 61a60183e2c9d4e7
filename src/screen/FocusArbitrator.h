// Keeps Orvane from snatching the screen while the person uses it. Whoever wants to bring an app to the front, or to
// press keys in it, asks here first: it goes ahead at once when the person rests, else the island asks them. Main
// thread.
//
//     auto write = [=] { return typeInFront(field, text); };
//     bool typed = co_await arbitrator.withTemporaryFocus<bool>({.app = mail, .reason = "type text"}, write, scope);
#pragma once

#include "base/Activity.h"
#include "base/Lifetime.h"
#include "base/Observable.h"
#include "platform/Apps.h"
#include "platform/ElementTree.h"
#include "platform/Platform.h"
#include "request/RequestScope.h"

#include <QUuid>

#include <set>

namespace orvane {

// The person went on using the screen.
class FocusError : public Error {
public:
    explicit FocusError(const QString& app)
        : Error("Paused \"" + app + "\" because you are actively using the screen.") {}
};

class FocusArbitrator {
public:
    struct PendingRequest {
        QUuid id;
        QString targetAppName;
        QString reason;
        bool operator==(const PendingRequest&) const = default;
    };
    struct Borrow {
        App app;
        // "send approved message"
        QString reason;
        // Which of the app's windows (Window::id) to bring forward.
        std::optional<quint64> window;
        // For work that may take the keyboard all the same, as a press that opens a menu or a window does: the person
        // pauses for it.
        bool staysBehind = false;
        // The entry of a menu bar that is pressed for it: pressed again, it closes its menu.
        std::optional<ElementHandle> menu{};
        // Throws when the app does not show what the work is for. Asked again after the wait: the person may have gone to
        // another tab meanwhile.
        std::function<Task<>()> check{};
    };

    FocusArbitrator(Platform computer, Clock& clock) : m_computer(computer), m_clock(clock) {}

    // What the island asks the person; the answer counts for that question alone.
    const Observable<std::optional<PendingRequest>>& pendingRequest() const { return m_pending; }
    void allowPending() { answer(true); }
    void denyPending() { answer(false); }

    // True when Orvane may take the screen now; false when the person said no or did not pause in time.
    Task<bool> awaitUserYield(QString targetAppName, QString reason, RequestScope scope);

    // Runs the work while the app is in front, and gives the focus back whatever becomes of it. Throws FocusError when
    // the person does not yield.
    template <class T>
    Task<T> withTemporaryFocus(Borrow borrow, std::function<Task<T>()> work, RequestScope scope);

    // What Orvane changed on the screen is put back when it ends. Counted here, so that a program that ends can wait for
    // that; false when something is left after the limit.
    Subscription beginPuttingBack() const { return m_work.begin(); }
    Task<bool> waitUntilPutBack(Duration limit) const { return m_work.waitUntilIdle(m_clock, limit); }

    // Which window of the app (Window::id) the request looked at last; nothing where it has no other.
    std::optional<quint64> lookedWindow(const App& app, const RequestScope& scope) const;
    // No other window of the app lies above that.
    bool showsLooked(const App& app, const RequestScope& scope) const;

    // Whether keys and clicks may go to whatever is in front.
    bool canPostGlobalInput() const;

private:
    // Where the person is: an app, and which of its windows.
    struct Place {
        std::optional<App> app;
        std::optional<quint64> window;
    };
    struct Held {
        // Until then keys and clicks may go to whatever is in front.
        std::shared_ptr<Subscription> depth;
        // What the person types meanwhile is for the app that they see before and after.
        std::shared_ptr<Subscription> keys;
        std::optional<App> previous;
        // From there they may go on to another one while the work brings up its own windows.
        std::shared_ptr<Place> persons = std::make_shared<Place>();
        Subscription watching;
        Subscription spared;
        // The other windows that the borrowed app had before: the person may go there.
        std::set<quint64> others;
    };
    Task<Held> take(Borrow borrow, RequestScope scope);
    std::optional<quint64> topWindow(const App& app) const;
    // With this one of its windows above its others, where one is given.
    bool isInFront(const App& app, std::optional<quint64> window) const;
    std::set<quint64> othersThan(const App& app, std::optional<quint64> window) const;
    Subscription sparePersons(const App& borrowed, const std::set<quint64>& others) const;
    bool hasPersonGoneElsewhere(const Borrow& borrow, const Held& held) const;
    void followPerson(Held& held, const Borrow& borrow);
    Task<> giveBack(Borrow borrow, Held held);
    bool isDialogOf(const App& app, const App& front) const;
    bool doKeysGoAstray() const;
    Task<> returnKeysEarly(Borrow borrow, std::weak_ptr<Subscription> keys);
    Task<> giveWay(Borrow borrow, std::weak_ptr<Subscription> depth, std::weak_ptr<Subscription> keys,
                   std::shared_ptr<Place> persons);
    Task<> bringBack(Place persons, App borrowed);
    Task<> closeMenus(Borrow borrow);
    Task<> closeLateMenus(Borrow borrow);
    void answer(bool allow);

    Platform m_computer;
    Clock& m_clock;
    Observable<std::optional<PendingRequest>> m_pending;
    std::optional<std::pair<QUuid, bool>> m_answer;
    // Shared with the borrows, which may outlive their arbitrator.
    std::shared_ptr<int> m_borrows = std::make_shared<int>(0);
    Activity m_work;
    Lifetime m_life;
};

template <class T>
Task<T> FocusArbitrator::withTemporaryFocus(Borrow borrow, std::function<Task<T>()> work,
                                            RequestScope scope) {
    auto running = m_work.begin();
    auto held = co_await take(borrow, scope);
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
    co_await giveBack(std::move(borrow), std::move(held));
    if (failure) std::rethrow_exception(failure);
    if constexpr (!std::is_void_v<T>) co_return std::move(*result);
}

} // namespace orvane
