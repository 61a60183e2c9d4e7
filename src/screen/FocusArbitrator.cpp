#include "screen/FocusArbitrator.h"

#include "foundation/OrvaneLog.h"
#include "platform/Input.h"
#include "platform/Windows.h"
#include "screen/Pointer.h"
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

std::optional<quint64> FocusArbitrator::lookedWindow(const Platform& computer, const App& app,
                                                     const RequestScope& scope) {
    const auto& look = scope->part<ScreenTask>().last;
    auto windows = computer.windows.all();
    std::erase_if(windows, [&](const Window& one) { return one.pid != app.pid; });
    if (!look || look->appId != app.id || look->elements.empty() || windows.size() < 2) return {};
    auto all = windows;
    std::erase_if(windows, [&](const Window& one) { return one.title != look->windowTitle; });
    const auto& frame = look->elements.front().frame;
    auto looked = windows.empty() ? std::nullopt : std::optional(windows.front().id);
    if (windows.size() > 1 && frame) looked = Pointer::window(windows, app.pid, frame->center(), {}, frame);
    // A dialog of that window goes first.
    auto dialog =
        std::ranges::find_if(all, [&](const Window& one) { return looked && one.owner == *looked; });
    return dialog == all.end() ? looked : std::optional(dialog->id);
}

bool FocusArbitrator::showsLooked(const App& app, const RequestScope& scope) const {
    auto top = Borrowed::topWindow(m_computer, app);
    // Windows that opened since the app came forward belong to the work. If an older one is on top, the person went there.
    const auto& others = scope->part<OtherWindows>().ids;
    if (!m_screen.lent.isIdle() && others) return !top || !others->contains(*top);
    auto window = lookedWindow(m_computer, app, scope);
    return !window || !top || top == window;
}

Task<std::shared_ptr<Borrowed>> FocusArbitrator::take(Borrow borrow, RequestScope scope) {
    bool isFirst = m_screen.lent.isIdle();
    // The person may work in another window of the same app.
    if (!borrow.window && !borrow.staysBehind && isFirst)
        borrow.window = lookedWindow(m_computer, borrow.app, scope);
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
    auto borrowed = co_await Borrowed::take(m_screen, loan, scope.stop);
    if (!borrowed) throw FocusError(name);
    if (isFirst) {
        auto& others = scope->part<OtherWindows>().ids;
        others.reset();
        if (!borrow.staysBehind) others = borrowed->others();
    }
    co_return borrowed;
}

} // namespace orvane
