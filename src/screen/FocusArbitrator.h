// Keeps Orvane from taking the screen while the person uses it. Ask here before bringing an app to the front or pressing
// keys in it: the work goes on at once if the person rests, else the island asks them. Main thread.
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
        // The app stays behind, but the press may open a menu or a window that takes the keyboard: the person must pause.
        bool staysBehind = false;
        // The menu bar's entry that the work presses. A second press closes its menu.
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

    // The app's window (Window::id) that the request looked at last; nothing if the app has no other.
    std::optional<quint64> lookedWindow(const App& app, const RequestScope& scope) const;
    // Whether no other window of the app lies above that one.
    bool showsLooked(const App& app, const RequestScope& scope) const;

    // Whether keys and clicks may go to whatever is in front.
    bool canPostGlobalInput() const;

private:
    struct Place {
        std::optional<App> app;
        std::optional<quint64> window;
    };
    struct Held {
        // While this lives, keys and clicks may go to whatever is in front.
        std::shared_ptr<Subscription> depth;
        // Keeps what the person types for the app that they see before and after.
        std::shared_ptr<Subscription> keys;
        std::optional<App> previous;
        // The person may go on from there while the work opens its own windows.
        std::shared_ptr<Place> persons = std::make_shared<Place>();
        Subscription watching;
        Subscription spared;
        // The borrowed app's other windows from before. The person may go there.
        std::set<quint64> others;
    };
    Task<Held> take(Borrow borrow, RequestScope scope);
    std::optional<quint64> topWindow(const App& app) const;
    // Whether the app is in front, with the given window, if any, above its others.
    bool isInFront(const App& app, std::optional<quint64> window) const;
    std::set<quint64> othersThan(const App& app, std::optional<quint64> window) const;
    Subscription sparePersons(const App& borrowed, const std::set<quint64>& others) const;
    bool hasPersonGoneElsewhere(const Borrow& borrow, const Held& held) const;
    void followPerson(Held& held, const Borrow& borrow);
    Task<> giveBack(Borrow borrow, Held held);
    bool isDialogOf(const App& app, const App& front) const;
    bool doKeysGoAstray() const;
    Task<> shareKeyboard(Borrow borrow, std::weak_ptr<Subscription> keys);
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
    // The person's keys, until no menu comes late any more.
    std::shared_ptr<Subscription> m_lateKeys;
    Subscription m_lateKeysEnd;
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
