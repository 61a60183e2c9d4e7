#include "screen/FocusArbitrator.h"

#include "foundation/OrvaneLog.h"
#include "platform/Input.h"
#include "platform/Windows.h"
#include "screen/ScreenTask.h"

#include <algorithm>

namespace orvane {

// How long the person must have rested before Orvane takes the screen, and before it sends a single key or click.
static constexpr Duration restBeforeFocus = 3s;
static constexpr Duration restBeforeInput = 1500ms;
static constexpr Duration longestWait = 20s;

Task<bool> FocusArbitrator::awaitUserYield(QString targetAppName, QString reason, RequestScope scope) {
    // A person who reads an open menu is at work too.
    auto rests = [&input = m_computer.input] {
        return input.sinceLastInput() >= restBeforeFocus && !input.menuHasKeyboard();
    };
    if (rests()) co_return true;

    OrvaneLog::automation.info("[Focus] Yielding screen to user before \"" + reason + "\" (" + targetAppName
                               + ").");
    PendingRequest request{QUuid::createUuid(), targetAppName, reason};
    auto waiting = scope->waits.begin();
    m_pending.set(request);
    Subscription shown([this, id = request.id] {
        if (m_pending.get() && m_pending.get()->id == id) m_pending.set({});
    });
    auto deadline = m_clock.steady() + longestWait;
    while (m_clock.steady() < deadline) {
        if (m_answer && m_answer->first == request.id) co_return bool(m_answer->second);
        if (rests()) co_return true;
        // Another question replaced this one, and has been answered.
        if (!m_pending.get()) m_pending.set(request);
        co_await m_clock.sleep(100ms, scope.stop);
    }
    co_return false;
}

void FocusArbitrator::answer(bool allow) {
    if (const auto& request = m_pending.get()) m_answer = {request->id, allow};
}

bool FocusArbitrator::canPostGlobalInput() const {
    return !m_screen.lent.isIdle() || m_computer.input.sinceLastInput() >= restBeforeInput;
}

// The other windows of the app that has the focus for a moment. Keys must not go there.
struct OtherWindows {
    std::optional<std::set<quint64>> ids;
};

Task<> FocusArbitrator::findLooked(RequestScope scope) const {
    auto look = scope->part<ScreenTask>().last;
    if (!look || look->elements.empty()) co_return;
    auto window = look->elements.front().node.handle();
    auto ids = co_await m_computer.accessibility.windowIds(window);
    // An app that does not answer has the same window as before.
    if (!ids.empty()) scope->part<ScreenTask>().windows = std::move(ids);
}

std::optional<quint64> FocusArbitrator::lookedWindow(const Platform& computer, const App& app,
                                                     const RequestScope& scope) {
    const auto& task = scope->part<ScreenTask>();
    if (!task.last || task.last->appId != app.id || task.windows.empty()) return {};
    auto looked = task.windows.front();
    auto all = computer.windows.all();
    auto itself = std::ranges::find(all, looked, &Window::id);
    // A desktop service may show the app's dialog.
    if (itself != all.end() && itself->pid != app.pid) return {};
    std::erase_if(all, [&](const Window& one) { return one.pid != app.pid; });
    if (all.size() == 1 && all.front().id == looked) return {};
    // A dialog of that window goes first.
    auto dialog = std::ranges::find(all, looked, &Window::owner);
    return dialog == all.end() ? looked : dialog->id;
}

bool FocusArbitrator::isLookedOnTop(const App& app, const RequestScope& scope) const {
    const auto& task = scope->part<ScreenTask>();
    auto top = Borrowed::topWindow(m_computer, app);
    if (!task.last || task.last->appId != app.id || !top) return true;
    auto window = lookedWindow(m_computer, app, scope);
    return task.windows.size() == 1 && (!window || top == window);
}

bool FocusArbitrator::showsLooked(const App& app, const RequestScope& scope) const {
    // Windows that opened since the app came forward belong to the work. If an older one is on top, the person went there.
    const auto& others = scope->part<OtherWindows>().ids;
    if (m_screen.lent.isIdle() || !others) return isLookedOnTop(app, scope);
    auto top = Borrowed::topWindow(m_computer, app);
    return !top || !others->contains(*top);
}

// Only with the keyboard is it certain which window it is. If it is another one, that one goes back, and the next comes.
Task<std::shared_ptr<Borrowed>> FocusArbitrator::takeLooked(Borrowed::Loan loan, RequestScope scope) {
    constexpr int mostAlike = 4;
    for (int round = 0; round < mostAlike; ++round) {
        loan.window = lookedWindow(m_computer, loan.app, scope);
        auto borrowed = co_await Borrowed::take(m_screen, loan, scope.stop);
        if (!borrowed) co_return borrowed;
        // A busy app notices late that it has the keyboard.
        for (int test = 0; test < 10; ++test) {
            co_await findLooked(scope);
            if (isLookedOnTop(loan.app, scope)) co_return borrowed;
            co_await m_clock.sleep(50ms);
        }
        co_await borrowed->giveBack();
        throwIfStopped(scope.stop);
    }
    throw UnclearWindow(loan.app.name.isEmpty() ? "The app" : loan.app.name);
}

Task<std::shared_ptr<Borrowed>> FocusArbitrator::take(Borrow borrow, RequestScope scope) {
    bool isFirst = m_screen.lent.isIdle();
    // The person may work in another window of the same app.
    bool isLooked = !borrow.window && !borrow.staysBehind && isFirst;
    if (isLooked) {
        co_await findLooked(scope);
        borrow.window = lookedWindow(m_computer, borrow.app, scope);
    }
    auto name = borrow.app.name.isEmpty() ? "App" : borrow.app.name;
    if (borrow.check) co_await borrow.check();
    if (borrow.staysBehind || !Borrowed::isInFront(m_computer, borrow.app, borrow.window)) {
        bool yielded = co_await awaitUserYield(name, borrow.reason, scope);
        if (!yielded) throw FocusError(name);
        if (borrow.check) co_await borrow.check();
        OrvaneLog::automation.info("[Focus] Borrowing focus briefly for " + name + ": " + borrow.reason
                                   + ".");
    }
    Borrowed::Loan loan{borrow.app, borrow.window, borrow.staysBehind, borrow.menu};
    std::shared_ptr<Borrowed> borrowed;
    if (isLooked) {
        borrowed = co_await takeLooked(loan, scope);
    } else {
        borrowed = co_await Borrowed::take(m_screen, loan, scope.stop);
    }
    if (!borrowed) throw FocusError(name);
    if (isFirst) {
        auto& others = scope->part<OtherWindows>().ids;
        others.reset();
        if (!borrow.staysBehind) others = borrowed->others();
    }
    co_return borrowed;
}

} // namespace orvane
