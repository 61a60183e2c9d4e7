#include "screen/ScreenSession.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "foundation/Announcements.h"
#include "foundation/OrvaneLog.h"
#include "foundation/WebAddress.h"
#include "platform/Permissions.h"
#include "request/RequestWords.h"
#include "request/Understanding.h"
#include "screen/AppFinder.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"
#include "screen/OpenedElsewhere.h"
#include "screen/ReadBack.h"
#include "screen/RecipientVouching.h"
#include "screen/Workspace.h"

#include <algorithm>
#include <climits>

namespace orvane {

static QString sentence(ScreenFailure::Kind kind, const QString& name, const QString& window) {
    using Kind = ScreenFailure::Kind;
    switch (kind) {
    case Kind::pageNotShown:
        return "The page opened (" + name
               + ") is not the one showing in any of the browser's windows, so nothing was done there — not "
                 "in another page the person has open. Open it again with open_url.";
    case Kind::pageNotReadable:
        return name
               + "'s window shows no page to Orvane: it is on another desktop (Space) or behind a "
                 "full-screen app. Nothing was done. Tell the person to bring that window to this desktop, "
                 "or to let Orvane open pages in a window of its own (Orvane's settings, under Permissions).";
    case Kind::notTrusted:
        return "Orvane needs Accessibility permission to see other apps.";
    case Kind::noApp:
        return "No app is open to look at.";
    case Kind::appClosed:
        return name
               + " has closed. open_app opens it again; look_at_screen shows what the person has in front.";
    case Kind::noWindow:
        return "That app has no window open.";
    case Kind::notTold:
        return name
               + " does not tell what stands in its window, so it cannot be read or clicked element by "
                 "element. look_closely reads it from a picture of the screen.";
    case Kind::awaitsAnswer:
        return name + " waits for an answer in its window " + ScreenSnapshot::quoted(window)
               + " and tells nothing until that is closed. look_closely reads it from a picture of the "
                 "screen; press_key escape closes it without an answer.";
    case Kind::screenLocked:
        return "The screen is locked, so nothing on it can be seen or used. Nothing was done; tell the "
               "person.";
    }
    return {};
}

ScreenFailure::ScreenFailure(Kind kind, const QString& name, const QString& window)
    : Error("screen", int(kind), sentence(kind, name, window)), kind(kind) {}

ScreenSession::ScreenSession(Platform computer, Clock& clock, const FocusMemory& focus,
                             NotificationCenter& notifications)
    : arbitrator(computer, clock),
      pointer(computer, focus, arbitrator),
      m_computer(computer),
      m_clock(clock),
      m_focus(focus),
      m_notifications(notifications) {}

// ---- A request begins and ends

void ScreenSession::beginTask(const std::optional<App>& app, const RequestScope& scope) {
    scope->part<WorkingApp>().app = app;
    PersonsText::begin(m_texts, scope);
}

void ScreenSession::endTask(const RequestScope& scope) {
    taskEnded.send(scope);
    // The clean-up goes on after a stop.
    spawn(putBack(scope.with({})), "Giving the screen back");
}

Task<> ScreenSession::putBack(RequestScope scope) {
    auto running = arbitrator.beginPuttingBack();
    co_await takeBackUnsent(scope);
    auto front = m_computer.apps.frontmost();
    for (const auto& window : m_computer.windows.all()) {
        bool wasHidden = scope->part<ScreenTask>().restored.contains(window.id);
        if (wasHidden && (!front || front->pid != window.pid)) m_computer.windows.minimise(window.id);
    }
}

// Whether Return in the field would still send the message. A letter, which has a subject, does not count.
static bool isUnsentMessage(const UINode& field, const ScreenSnapshot& look) {
    auto index = look.index(field);
    auto area = index ? ComposeReader::area(*index, look) : std::nullopt;
    return area && area->send && std::ranges::none_of(area->fields, [&](int one) {
               return ComposeReader::subjectWords.isIn(look.element(one)->label());
           });
}

static Task<bool> done(Task<> work) {
    co_await work;
    co_return true;
}

// Removes a message that was to be sent but was not. A text that the person only wanted written stays, and so does one that
// they have changed since.
Task<> ScreenSession::takeBackUnsent(RequestScope scope) {
    const auto& understanding = scope->part<Understanding>();
    bool wasToBeSent =
        understanding.wasRead ? understanding.send : RequestWords::asksToSend(scope->context.currentWords());
    auto look = scope->part<ScreenTask>().last;
    if (!wasToBeSent || !look) co_return;
    for (const auto& typed : std::exchange(scope->part<ScreenTask>().typed, {})) {
        if (typed.text.trimmed().isEmpty() || !typed.app || !isUnsentMessage(typed.field, *look)) continue;
        bool isThere = co_await shows(typed);
        if (!isThere) continue;
        co_await typed.field.setValue("", {});
        isThere = co_await shows(typed);
        if (isThere) co_await eraseWithKeys(typed, scope);
        // In the background many apps get no keys. This is no reason to disturb a person at work.
        isThere = co_await shows(typed);
        std::function<Task<bool>()> erase = [=, this] { return done(eraseWithKeys(typed, scope)); };
        if (isThere && arbitrator.canPostGlobalInput())
            co_await inFront("take back a text", {}, erase, scope);
        auto now = co_await typed.field.read();
        OrvaneLog::automation.info("[Screen] Took back \"" + personal(Text::first(typed.text, 40))
                                   + "\": the box now reads \""
                                   + personal(Text::first(now ? now->value.value_or("") : "", 40)) + "\".");
    }
}

Task<bool> ScreenSession::shows(ScreenTask::Typed typed) {
    auto now = co_await typed.field.read();
    co_return (now && now->value && ReadBack::isSame(*now->value, typed.text));
}

// Checks before each key that it will reach the field, because the person may be switching windows.
Task<> ScreenSession::eraseWithKeys(ScreenTask::Typed typed, RequestScope scope) {
    static const QKeyCombination keys[] = {Qt::CTRL | Qt::Key_A, Qt::Key_Backspace};
    co_await typed.field.focus({});
    co_await m_clock.sleep(200ms);
    for (auto key : keys) {
        auto focused = co_await m_computer.accessibility.focused(typed.app->pid);
        bool isThere = co_await shows(typed);
        if (focused != typed.field.handle() || !isThere || !pointer.key(key, scope, typed.app)) co_return;
        co_await m_clock.sleep(100ms);
    }
}

std::optional<App> ScreenSession::targetApp(const RequestScope& scope) const {
    return WorkingApp::of(scope, m_computer.apps, m_focus);
}

static bool hasClosed(const std::optional<App>& working, const Apps& apps) {
    return working && !apps.isRunning(*working);
}

void ScreenSession::leaveClosedApp(const RequestScope& scope) const {
    auto& working = scope->part<WorkingApp>().app;
    if (hasClosed(working, m_computer.apps)) working.reset();
}

// The started process may be a launcher, which hands over to another process of the app once that is ready.
void ScreenSession::followLauncher(const RequestScope& scope) const {
    auto& working = scope->part<WorkingApp>().app;
    auto windows = m_computer.windows.all();
    auto hasWindow = [&](const App& app) { return std::ranges::count(windows, app.pid, &Window::pid) > 0; };
    // An app that had its own window is no launcher: the person closed it, and other processes may be theirs.
    if (!working || working->id.isEmpty() || hasWindow(*working) || std::ranges::count(m_told, *working))
        return;
    for (const auto& app : m_computer.apps.running()) {
        bool isLater = app.startedAt >= working->startedAt && app != *working;
        if (app.id != working->id || !isLater || !hasWindow(app)) continue;
        working = app;
        return;
    }
}

void ScreenSession::requireRunning(const RequestScope& scope) const {
    followLauncher(scope);
    const auto& working = scope->part<WorkingApp>().app;
    if (hasClosed(working, m_computer.apps))
        throw ScreenFailure(ScreenFailure::Kind::appClosed,
                            working->name.isEmpty() ? "The app" : working->name);
}

// ---- Looking

// Chromium reports a page's contents only after it was first asked.
static bool showsPage(const ScreenSnapshot& look) {
    return std::ranges::any_of(look.elements, [](const ScreenSnapshot::Element& one) {
        return one.role == Role::webArea && one.end > one.index + 1;
    });
}

// Whether the app brings a browser of its own. A bar above the page may have buttons, but no field.
static bool isOnlyPage(const ScreenSnapshot& look) {
    return look.hasWebContent()
           && std::ranges::none_of(look.elements, [&](const ScreenSnapshot::Element& one) {
                  return ElementRoles::editable.contains(one.role)
                         && !look.hasAncestor(one.index, Role::webArea);
              });
}

// Whether the window has hardly more than its frame.
static bool isBare(const ScreenSnapshot& look) {
    auto isControl = [](const ScreenSnapshot::Element& one) {
        return ElementRoles::actionable.contains(one.role) && one.subrole != Subrole::windowButton;
    };
    return !look.hasWebContent() && std::ranges::count_if(look.elements, isControl) <= 1;
}

// A browser's tabs are outside its page.
static std::optional<ScreenTask::Tabs> tabsIn(const ScreenSnapshot& look) {
    ScreenTask::Tabs tabs{.window = look.elements.front().node.handle()};
    for (const auto& one : look.elements) {
        if (one.role != Role::tab || look.hasAncestor(one.index, Role::webArea)) continue;
        tabs.all.push_back(one.node.handle());
        if (one.selected) tabs.page = one.node.handle();
    }
    return tabs.page.id.isEmpty() ? std::nullopt : std::optional(tabs);
}

Task<SnapshotPointer> ScreenSession::look(RequestScope scope, WebContent content) {
    using Kind = ScreenFailure::Kind;
    if (m_computer.permissions.status(SystemPermission::accessibility) != Permissions::Status::granted)
        throw ScreenFailure(Kind::notTrusted);
    bool locked = co_await m_computer.windows.screenLocked();
    if (locked) throw ScreenFailure(Kind::screenLocked);
    requireRunning(scope);
    auto target = targetApp(scope);
    if (!target) throw ScreenFailure(Kind::noApp);
    if (auto& working = scope->part<WorkingApp>().app; !working) working = target;

    co_await showBehind(*target, scope);
    m_computer.accessibility.switchOn();
    bool isFirst = !std::ranges::count(m_told, *target);
    auto look = co_await patientCapture(*target, scope);
    // An app that has just started may still be building its window.
    for (int pass = 0; content == WebContent::awaited && isFirst && isBare(*look) && pass < 4; ++pass) {
        co_await m_clock.sleep(500ms, scope.stop);
        look = co_await patientCapture(*target, scope);
    }
    // Thunderbird forgets what stands in a window that was covered for a while.
    bool tellsNothing = content == WebContent::awaited && isBare(*look) && look->isMostlySilent();
    if (tellsNothing && pointer.backgroundApp(scope)) {
        auto uncovered = co_await readInFront(look, scope);
        if (uncovered) look = uncovered;
    }
    requireRunning(scope);
    target = targetApp(scope);
    if (!target) throw ScreenFailure(Kind::noApp);

    // A browser reports its page some time after its window. Other apps have fields in their toolbars too.
    auto browsers = AppFinder::runningBrowsers(m_computer.apps);
    bool isBrowser = std::ranges::count(browsers, *target) && look->looksLikeBrowser();
    bool waits = content == WebContent::awaited && (isBrowser || isOnlyPage(*look));
    int passes = pointer.backgroundApp(scope).has_value() ? 4 : 10;
    if (waits) look = co_await whenPageShows(*target, look, passes, scope);
    if (waits && !showsPage(*look) && isOnThisDesktop(*target))
        look = co_await pageInFront(*target, look, scope);
    // Firefox finds out where a text is only when asked, and again after it has moved. Hidden texts never have a place.
    const auto& known = scope->part<ScreenTask>().last;
    int hidden = !waits && known && known->appId == look->appId ? known->withoutPlace : 0;
    bool isPage = waits || look->hasWebContent();
    for (int before = INT_MAX; isPage && look->withoutPlace > hidden && look->withoutPlace < before;) {
        before = look->withoutPlace;
        co_await m_clock.sleep(100ms, scope.stop);
        look = co_await patientCapture(*target, scope);
    }
    if (!look->hasWebContent() && isBrowser && !isOnThisDesktop(*target))
        throw ScreenFailure(Kind::pageNotReadable, target->name.isEmpty() ? "The browser" : target->name);

    scope->part<OpenedElsewhere>().note(m_computer, *target);
    auto& task = scope->part<ScreenTask>();
    task.last = look;
    task.windows.clear();
    co_await arbitrator.findLooked(scope);
    if (task.host) task.tabs = tabsIn(*look);
    for (auto& text : RecipientVouching::shownWithAddress(scope->context.named, *look, nullptr))
        task.shownWithAddress.insert(text);
    ComposeReader::noteWritten(*look, task);
    PersonsText::noteSeen(*look, scope);
    looked.send(look, scope);
    if (look->isLoginWall() && !std::exchange(task.toldOfLogin, true)) loginWallMet.send(*target);
    co_return look;
}

Task<SnapshotPointer> ScreenSession::whenPageShows(App app, SnapshotPointer look, int passes,
                                                   RequestScope scope) {
    // A page may be there long before its contents.
    constexpr int mostForTexts = 4;
    auto isAwaited = [&](int pass) {
        return !showsPage(*look) || (pass < mostForTexts && look->isMostlySilent());
    };
    for (int pass = 0; pass < passes && isAwaited(pass); ++pass) {
        co_await m_clock.sleep(500ms, scope.stop);
        look = co_await patientCapture(app, scope);
    }
    co_return look;
}

// Chromium reports a page only once it has been visible.
Task<SnapshotPointer> ScreenSession::pageInFront(App app, SnapshotPointer look, RequestScope scope) {
    if (!pointer.backgroundApp(scope)) co_return look;
    std::function<Task<SnapshotPointer>()> work = [=, this] { return whenPageShows(app, look, 4, scope); };
    auto windows = co_await m_computer.accessibility.windowIds(look->elements.front().node.handle());
    if (windows.empty()) co_return look;
    FocusArbitrator::Borrow borrow{.app = app, .reason = "read the page", .window = windows.front()};
    try {
        co_return co_await arbitrator.withTemporaryFocus<SnapshotPointer>(borrow, work, scope);
    } catch (const FocusError&) {
        co_return look;
    }
}

bool ScreenSession::isOnThisDesktop(const App& app) const {
    return std::ranges::any_of(m_computer.windows.all(),
                               [&](const Window& one) { return one.pid == app.pid && one.onScreen; });
}

// A new app gets ten seconds to open its first window, and three to report it. A browser gets five for a page. Firefox
// closes its first window again.
Task<SnapshotPointer> ScreenSession::patientCapture(App app, RequestScope scope) {
    for (int attempt = 0;; ++attempt) {
        auto& silent = scope->part<ScreenTask>().silent;
        try {
            auto look = co_await capture(app, scope);
            if (!std::ranges::count(m_told, app)) m_told.push_back(app);
            silent.erase(app.pid);
            co_return look;
        } catch (const ScreenFailure& failure) {
            using Kind = ScreenFailure::Kind;
            bool isStarting = !std::ranges::count(m_told, app) && !isOnThisDesktop(app);
            int last = isStarting ? 19 : 5;
            bool mayCome = (failure.kind == Kind::noWindow && attempt <= last && !silent.contains(app.pid))
                           || (failure.kind == Kind::pageNotShown && attempt <= 9);
            if (!mayCome && failure.kind == Kind::noWindow && isOnThisDesktop(app)) {
                silent.insert(app.pid);
                auto kind = std::ranges::count(m_told, app) ? Kind::awaitsAnswer : Kind::notTold;
                throw ScreenFailure(kind, app.name.isEmpty() ? "The app" : app.name,
                                    Workspace::windowTitle(m_computer, app));
            }
            if (!mayCome) throw;
        }
        co_await m_clock.sleep(500ms, scope.stop);
        requireRunning(scope);
        app = targetApp(scope).value_or(app);
    }
}

Task<SnapshotPointer> ScreenSession::capture(App app, RequestScope scope) {
    auto window = co_await chooseWindow(app, scope);
    ElementTree::Limits limits{.menu = scope->part<ScreenTask>().closedMenu};
    auto tree = co_await m_computer.accessibility.tree(window, limits, scope.stop);
    auto name = app.name.isEmpty() ? "the app" : app.name;
    // The window has just closed, and the app may have others. An app that ends while it is read reports nothing either.
    if (tree.elements.empty()) {
        bool hangs = !tree.complete && isOnThisDesktop(app);
        throw ScreenFailure(hangs ? ScreenFailure::Kind::notTold : ScreenFailure::Kind::noWindow, name);
    }
    auto snapshot = [&](ElementTree tree) {
        return std::make_shared<const ScreenSnapshot>(name, app.id, std::move(tree),
                                                      m_computer.accessibility);
    };
    // A file manager's window is a dialog while it serves another app.
    auto dialog = co_await dialogOfService(app);
    if (dialog == window && FileDialog::isFileManagers(*snapshot(tree))) {
        tree.elements.front().subrole = Subrole::dialog;
        tree.elements.front().identifier = "open-panel";
    }
    co_return snapshot(std::move(tree));
}

// A desktop service shows the file dialogs of some apps.
Task<std::optional<ElementHandle>> ScreenSession::dialogOfService(App app) {
    auto all = m_computer.windows.all();
    for (size_t i = 0; i < all.size(); ++i) {
        auto owner = std::ranges::find(all, all[i].owner, &Window::id);
        if (owner == all.end() || owner->pid != app.pid || all[i].pid == app.pid) continue;
        auto dialog = co_await ScreenTask::OwnWindow::of(all[i], m_computer.accessibility);
        if (dialog) co_return ElementHandle(dialog->window);
    }
    co_return std::nullopt;
}

// The window with the keyboard, unless another one shows the request's page.
Task<ElementHandle> ScreenSession::chooseWindow(App app, RequestScope scope) {
    auto dialog = co_await dialogOfService(app);
    if (dialog) co_return ElementHandle(*dialog);
    auto windows = co_await m_computer.accessibility.windows(app.pid);
    throwIfStopped(scope.stop);
    if (windows.empty()) throw ScreenFailure(ScreenFailure::Kind::noWindow);
    const auto& letter = scope->part<ScreenTask>().ownWindow;
    if (letter && std::ranges::count(windows, letter->window)) {
        // A dialog that opened since then goes first.
        co_return *std::ranges::find_if(
            windows, [&](const ElementHandle& one) { return !std::ranges::count(letter->others, one); });
    }
    auto host = scope->part<ScreenTask>().host;
    bool showsPages = false;
    for (size_t i = 0; host && i < windows.size(); ++i) {
        auto page = co_await m_computer.accessibility.page(windows[i]);
        throwIfStopped(scope.stop);
        if (!page || page->host().isEmpty()) continue;
        showsPages = true;
        if (WebAddress::isSameSite(page->host(), *host)) co_return ElementHandle(windows[i]);
    }
    if (showsPages) {
        bool isFollowed = co_await followLink(windows, app, scope);
        if (!isFollowed) throw ScreenFailure(ScreenFailure::Kind::pageNotShown, *host);
        co_return ElementHandle(scope->part<ScreenTask>().tabs->window);
    }
    auto pressed = co_await windowOfPress(windows, scope);
    co_return pressed.value_or(windows.front());
}

// A new window may open without the keyboard, and the person may be in another window of the same app.
Task<std::optional<ElementHandle>> ScreenSession::windowOfPress(std::vector<ElementHandle> windows,
                                                                RequestScope scope) {
    auto press = scope->part<ScreenTask>().press;
    if (!press || press->windows.empty()) co_return std::nullopt;
    for (const auto& window : windows) {
        if (std::ranges::count(press->windows, window)) continue;
        // Browsers keep hints and lists in windows without a name.
        auto facts = co_await m_computer.accessibility.read(window);
        if (facts && facts->role == Role::window && !facts->title.isEmpty()) co_return ElementHandle(window);
    }
    // Stay with the pressed window until another one comes to the front.
    bool isLeft = windows.front() != press->windows.front() || !std::ranges::count(windows, press->in);
    co_return isLeft ? std::nullopt : std::optional(press->in);
}

// Follows the request's page to another site, in its own tab or in a new one. A tab that the person went to is theirs.
Task<bool> ScreenSession::followLink(std::vector<ElementHandle> windows, App app, RequestScope scope) {
    auto tabs = scope->part<ScreenTask>().tabs;
    if (!tabs || !std::ranges::count(windows, tabs->window)) co_return false;
    auto strip = co_await m_computer.accessibility.parent(tabs->page);
    if (!strip) co_return false;
    auto all = co_await m_computer.accessibility.choices(*strip);
    auto chosen = std::ranges::find(all, true, &Accessibility::Choice::isChosen);
    if (chosen == all.end()) co_return false;
    const auto& press = scope->part<ScreenTask>().press;
    bool isPersonElsewhere = m_computer.apps.frontmost() != app
                             || (press && m_computer.input.sinceLastInput() >= m_clock.steady() - press->at);
    bool isNew = !std::ranges::count(tabs->all, chosen->entry);
    if (chosen->entry != tabs->page && !(isNew && isPersonElsewhere)) co_return false;
    auto page = co_await m_computer.accessibility.page(tabs->window);
    if (!page || page->host().isEmpty()) co_return false;
    scope->part<ScreenTask>().host = page->host().toLower();
    co_return true;
}

Task<> ScreenSession::requirePage(RequestScope scope) {
    co_await arbitrator.findLooked(scope);
    auto app = targetApp(scope);
    if (!app || !scope->part<ScreenTask>().host) co_return;
    try {
        co_await chooseWindow(*app, scope);
    } catch (const ScreenFailure& failure) {
        if (failure.kind == ScreenFailure::Kind::pageNotShown) throw;
        // Nothing tells which window shows the page, and the person may be filling in another one.
        if (failure.kind == ScreenFailure::Kind::noWindow && isOnThisDesktop(*app))
            throw ScreenFailure(ScreenFailure::Kind::notTold,
                                app->name.isEmpty() ? "The browser" : app->name);
    }
}

Task<std::vector<ElementHandle>> ScreenSession::windows(RequestScope scope) {
    auto app = targetApp(scope);
    if (!app) co_return std::vector<ElementHandle>();
    co_return co_await m_computer.accessibility.windows(app->pid);
}

Task<SnapshotPointer> ScreenSession::read(ElementHandle window, RequestScope scope) {
    auto app = targetApp(scope);
    if (!app) co_return SnapshotPointer();
    auto tree = co_await m_computer.accessibility.tree(window, {}, scope.stop);
    if (tree.elements.empty()) co_return SnapshotPointer();
    co_return std::make_shared<const ScreenSnapshot>(app->name, app->id, std::move(tree),
                                                     m_computer.accessibility);
}

Task<SnapshotPointer> ScreenSession::readInFront(SnapshotPointer covered, RequestScope scope) {
    auto app = targetApp(scope);
    auto handle = covered->elements.front().node.handle();
    auto windows = co_await m_computer.accessibility.windowIds(handle);
    if (!app || windows.empty()) co_return covered;
    FocusArbitrator::Borrow borrow{.app = *app, .reason = "find its buttons", .window = windows.front()};
    // Wait until the window has drawn itself.
    std::function<Task<SnapshotPointer>()> work = [=, this] { return settled(handle, scope); };
    try {
        co_return co_await arbitrator.withTemporaryFocus<SnapshotPointer>(borrow, work, scope);
    } catch (const FocusError&) {
        co_return covered;
    }
}

Task<SnapshotPointer> ScreenSession::settled(ElementHandle window, RequestScope scope) {
    auto look = co_await read(window, scope);
    for (int pass = 0; pass < 6; ++pass) {
        co_await m_clock.sleep(250ms, scope.stop);
        auto now = co_await read(window, scope);
        bool isSame = now && look && now->elements.size() == look->elements.size();
        look = now;
        if (isSame && pass > 1) break;
    }
    co_return look;
}

// A minimised app reports little, so its window is restored behind the front one until the request ends.
Task<> ScreenSession::showBehind(App app, RequestScope scope) {
    auto windows = m_computer.windows.all();
    std::erase_if(windows, [&](const Window& one) { return one.pid != app.pid; });
    if (windows.empty() || !std::ranges::all_of(windows, &Window::minimised)) co_return;
    m_computer.windows.restore(windows.front().id);
    scope->part<ScreenTask>().restored.insert(windows.front().id);
    OrvaneLog::automation.info("[Screen] " + (app.name.isEmpty() ? "The app" : app.name)
                               + " was hidden; shown again behind the person's app.");
    co_await m_clock.sleep(600ms, scope.stop);
}

Task<> ScreenSession::notePress(RequestScope scope) {
    auto all = co_await windows(scope);
    auto& task = scope->part<ScreenTask>();
    task.written.reset();
    task.writesCell = false;
    if (task.last && !task.last->elements.empty())
        task.press = {std::move(all), task.last->elements.front().node.handle(), m_clock.steady()};
}

// LibreOffice reports wrong places until the pointer has moved in its window.
Task<bool> ScreenSession::click(UINode element, RequestScope scope, std::optional<QPointF> fromCorner) {
    auto facts = co_await element.read();
    auto hasPlace = [&] { return facts && facts->frame && !facts->frame->isEmpty(); };
    auto place = [&] { return fromCorner ? facts->frame->topLeft() + *fromCorner : facts->frame->center(); };
    if (hasPlace() && !pointer.backgroundApp(scope) && arbitrator.canPostGlobalInput()) {
        pointer.reaching.send(place());
        m_computer.input.movePointer(place());
        co_await m_clock.sleep(50ms, scope.stop);
        facts = co_await element.read();
    }
    co_return hasPlace() && pointer.click(place(), scope);
}

Task<std::optional<UINode>> ScreenSession::focusedElement(RequestScope scope) {
    auto app = targetApp(scope);
    if (!app) co_return std::nullopt;
    auto element = co_await m_computer.accessibility.focused(app->pid);
    if (!element) co_return std::nullopt;
    co_return UINode(m_computer.accessibility, std::move(*element));
}

void ScreenSession::noteTyped(const UINode& field, const QString& text, const RequestScope& scope) {
    scope->part<ScreenTask>().typed.push_back({field, text, targetApp(scope)});
    PersonsText::noteWritten(text, scope);
}

// ---- Getting an app ready

// The desktop asks for permission in its own words, and Orvane explains why. Once the person has agreed, the desktop asks
// no more, but it takes the keys back while they rest, and needs a moment to give them again.
Task<> ScreenSession::askForKeys(RequestScope scope) {
    using Status = Permissions::Status;
    auto& permissions = m_computer.permissions;
    auto status = permissions.status(SystemPermission::inputMonitoring);
    bool asks = status == Status::notDetermined;
    if (status == Status::denied || (asks && std::exchange(m_hasAskedForKeys, true))) co_return;
    auto waiting = scope->waits.begin();
    if (asks) {
        m_notifications.post(Announcement::orvaneNeedsPermission,
                             {{"notice", "inputMonitoring"}, {"asks", true}});
    }
    auto begun = m_clock.steady();
    co_await permissions.request(SystemPermission::inputMonitoring);
    throwIfStopped(scope.stop);
    // Some desktops ask again when there is another screen.
    if (!asks && m_clock.steady() - begun < 1s) co_return;
    // Wait until the earlier window is back in front, and the person's answer no longer counts as work on the screen.
    co_await m_clock.sleep(2s, scope.stop);
}

Task<> ScreenSession::activateTarget(RequestScope scope) {
    requireRunning(scope);
    scope->part<PersonsText::Known>().hasActed = true;
    if (auto own = m_computer.windows.ownWithKeyboard()) {
        OrvaneLog::automation.info("[Screen] Orvane's \"" + personal(*own)
                                   + "\" has the keyboard — letting go before working.");
        m_notifications.post(Announcement::orvaneReleaseKeyboard);
        for (int test = 0; test < 20 && m_computer.windows.ownWithKeyboard(); ++test)
            co_await m_clock.sleep(50ms, scope.stop);
    }
    co_await askForKeys(scope);
    co_await arbitrator.findLooked(scope);
}

Task<bool> ScreenSession::inFront(QString reason, std::optional<QPointF> at, std::function<Task<bool>()> work,
                                  RequestScope scope) {
    auto app = pointer.backgroundApp(scope);
    try {
        if (!app) {
            auto working = targetApp(scope);
            auto name = working ? working->name : QString("App");
            bool yielded = arbitrator.canPostGlobalInput();
            if (!yielded) yielded = co_await arbitrator.awaitUserYield(name, reason, scope);
            if (!yielded) co_return false;
            co_await requirePage(scope);
            co_return co_await work();
        }
        auto window = at ? pointer.windowBehind(*app, *at, scope) : std::nullopt;
        if (at && !window) co_return false;
        std::function<Task<>()> check = [=, this] { return requirePage(scope); };
        FocusArbitrator::Borrow borrow{.app = *app, .reason = reason, .window = window, .check = check};
        co_return co_await arbitrator.withTemporaryFocus<bool>(borrow, work, scope);
    } catch (const FocusError&) {
        co_return false;
    } catch (const ScreenFailure&) {
        co_return false;
    }
}

} // namespace orvane
