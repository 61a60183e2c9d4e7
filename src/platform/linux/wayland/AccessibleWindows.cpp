#include "platform/linux/wayland/AccessibleWindows.h"

#include "platform/linux/AtSpi.h"
#include "platform/linux/Bus.h"
#include "platform/linux/wayland/StartNotice.h"

#include <QGuiApplication>
#include <QPointer>
#include <QRegularExpression>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include <unistd.h>

namespace orvane {

using AtSpi::State;
using AtSpi::States;

static constexpr auto busName = "orvane-windows";
static const QString shell = "gnome-shell";

AccessibleWindows::AccessibleWindows() { spawn(listen(), "Listening for windows"); }

AccessibleWindows::~AccessibleWindows() { QDBusConnection::disconnectFromBus(busName); }

Task<> AccessibleWindows::listen() {
    QPointer<AccessibleWindows> self(this);
    Bus::Object accessibility{"org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus"};
    auto address = co_await Bus::call(QDBusConnection::sessionBus(), accessibility, "GetAddress", {});
    if (!self || !address) co_return;
    auto bus = QDBusConnection::connectToBus(address->value(0).toString(), busName);
    // These events only say that it is time to look: apps name them differently, and Qt apps report an activation also when a
    // window is deactivated.
    bus.connect("", "", "org.a11y.atspi.Event.Window", "", this, SLOT(somethingChanged()));
    // GTK 3 sends these events only to registered listeners.
    Bus::Object registry{AtSpi::desktop.app, "/org/a11y/atspi/registry", "org.a11y.atspi.Registry"};
    QVariantList events{"window:"};
    co_await Bus::call(bus, registry, "RegisterEvent", events);
    if (self) somethingChanged();
}

void AccessibleWindows::somethingChanged() {
    m_hasNews = m_hasChanged = true;
    if (!std::exchange(m_isLooking, true)) spawn(lookAgain(), "Looking for windows");
}

Task<> AccessibleWindows::lookAgain() {
    QPointer<AccessibleWindows> self(this);
    while (std::exchange(m_hasChanged, false)) {
        // Off the main thread, `all` reads the windows anew.
        co_await m_worker.run([this] { all(); });
        if (!self) co_return;
    }
    m_isLooking = false;
}

// ---- Finding the windows

namespace {

struct TheirWindow {
    ElementHandle element;
    int pid = 0;
    // The app's own name, often also the title of its windows.
    QString app;
    QString title;
    States states;
    QSize size;
    QRect place;
    // How many windows lie above it.
    int level = INT_MAX;

    QString name() const { return element.app + element.id; }
};

// Blocks.
class Look {
public:
    explicit Look(QDBusConnection bus) : m_questions(std::move(bus)) {}

    std::vector<TheirWindow> windows() {
        std::vector<TheirWindow> windows;
        for (const auto& app : children({AtSpi::desktop})) {
            int pid = 0;
            QString name;
            m_questions.ask({"org.freedesktop.DBus", "/"}, "org.freedesktop.DBus",
                            "GetConnectionUnixProcessID", {app.app}, AtSpi::into(pid));
            m_questions.finish();
            // A question to our own process would wait for itself.
            if (pid == ::getpid()) continue;
            m_questions.property(app, AtSpi::accessible, "Name", AtSpi::into(name));
            m_questions.finish();
            // GNOME's shell has no app windows, and neither have the frames that GNOME draws around X11 windows.
            if (name == shell) m_shell = app;
            if (name == shell || name == "mutter-x11-frames") continue;
            for (const auto& window : children({app}))
                windows.push_back({.element = window, .pid = pid, .app = name});
        }
        for (auto& window : windows) {
            m_questions.property(window.element, AtSpi::accessible, "Name", AtSpi::into(window.title));
            m_questions.ask(window.element, AtSpi::accessible, "GetState", {}, AtSpi::into(window.states));
            m_questions.ask(window.element, AtSpi::component, "GetExtents", {AtSpi::inWindow},
                            [&](const QVariant& answer) {
                                window.size = AtSpi::box(answer).value_or(QRectF()).size().toSize();
                            });
        }
        m_questions.finish();
        return windows;
    }

    // GNOME's shell: its width, and the boxes of its windows with their shadows, the uppermost first.
    struct Shown {
        double width = 0;
        std::vector<QRect> boxes;
    };
    Shown shown() {
        Shown shown;
        auto& boxes = shown.boxes;
        auto stages = m_shell ? children(children({*m_shell})) : std::vector<ElementHandle>();
        for (const auto& stage : stages) {
            m_questions.ask(stage, AtSpi::component, "GetExtents", {AtSpi::onScreen},
                            [&](const QVariant& answer) {
                                auto box = AtSpi::box(answer).value_or(QRectF());
                                shown.width = std::max(shown.width, box.width());
                            });
        }
        // All windows are in the first group.
        auto groups = children(stages);
        auto windows = groups.empty() ? groups : children({groups.front()});
        for (const auto& window : windows) {
            m_questions.ask(window, AtSpi::component, "GetExtents", {AtSpi::onScreen},
                            [&](const QVariant& answer) {
                                if (auto box = AtSpi::box(answer)) boxes.insert(boxes.begin(), box->toRect());
                            });
        }
        m_questions.finish();
        return shown;
    }

    // The window's own close button: at the top, nearest to a corner. Tabs have close buttons too.
    std::optional<ElementHandle> closeButton(const TheirWindow& window) {
        constexpr int tallestFrame = 90, deepest = 25;
        static const std::set<QString> names{"Close", QString::fromUtf8(::dgettext("gtk30", "Close")),
                                             QString::fromUtf8(::dgettext("gtk40", "Close"))};
        struct Part {
            ElementHandle element;
            QString name;
            QRectF box;
            bool isShown = false;
        };
        std::optional<ElementHandle> button;
        double nearest = window.size.width();
        std::vector<ElementHandle> boxes{window.element};
        for (int depth = 0; depth < deepest && !boxes.empty(); ++depth) {
            std::vector<Part> parts;
            for (auto& element : children(boxes)) parts.push_back({.element = std::move(element)});
            for (auto& part : parts) {
                m_questions.property(part.element, AtSpi::accessible, "Name", AtSpi::into(part.name));
                m_questions.ask(part.element, AtSpi::accessible, "GetState", {}, [&](const QVariant& answer) {
                    part.isShown = States(answer).has(State::visible);
                });
                m_questions.ask(
                    part.element, AtSpi::component, "GetExtents", {AtSpi::inWindow},
                    [&](const QVariant& answer) { part.box = AtSpi::box(answer).value_or(QRectF()); });
            }
            m_questions.finish();
            boxes.clear();
            for (const auto& part : parts) {
                if (!part.isShown || part.box.top() < 0 || part.box.top() > tallestFrame) continue;
                boxes.push_back(part.element);
                auto corner = std::min(part.box.left(), window.size.width() - part.box.right());
                if (!names.contains(part.name) || part.box.bottom() > tallestFrame || corner >= nearest)
                    continue;
                button = part.element;
                nearest = corner;
            }
        }
        return button;
    }

private:
    std::vector<ElementHandle> children(const std::vector<ElementHandle>& elements) {
        std::vector<ElementHandle> all;
        for (const auto& element : elements) {
            m_questions.ask(element, AtSpi::accessible, "GetChildren", {}, [&](const QVariant& answer) {
                for (auto& child : AtSpi::handles(answer)) all.push_back(std::move(child));
            });
        }
        m_questions.finish();
        return all;
    }

    AtSpi::Questions m_questions;
    std::optional<ElementHandle> m_shell;
};

// Centres the window in the box that is least larger: shadows are as wide on all sides. Each box has one window.
void place(TheirWindow& window, std::vector<QRect>& boxes) {
    constexpr int widestShadow = 160;
    auto more = [&](const QRect& box) {
        auto border = box.size() - window.size;
        bool fits = border.width() >= 0 && border.height() >= 0 && border.width() <= widestShadow
                    && border.height() <= widestShadow;
        return fits ? border.width() + border.height() : INT_MAX;
    };
    window.place = QRect(QPoint(), window.size);
    auto box = std::ranges::min_element(boxes, {}, more);
    if (box == boxes.end() || more(*box) == INT_MAX) return;
    window.place.moveCenter(box->center());
    window.level = int(box - boxes.begin());
    *box = {};
}

// The processes for which this one shows dialogs, such as GNOME's file manager for a browser that saves a file. A service of
// the desktop has an object for each open request, below the asking app's name on the bus. Blocks.
std::set<int> askersOf(int service) {
    static const QString requests = "/org/freedesktop/portal/desktop/request";
    AtSpi::Questions questions(QDBusConnection::sessionBus());
    auto askBus = [&](const QString& method, QVariantList arguments, AtSpi::Questions::Then then) {
        questions.ask({"org.freedesktop.DBus", "/"}, "org.freedesktop.DBus", method, std::move(arguments),
                      std::move(then));
    };
    QStringList names;
    askBus("ListNames", {}, AtSpi::into(names));
    questions.finish();
    std::map<QString, int> processes;
    for (const auto& name : names) {
        if (name.startsWith(':')) askBus("GetConnectionUnixProcessID", {name}, AtSpi::into(processes[name]));
    }
    questions.finish();
    std::set<int> askers;
    for (const auto& [name, process] : processes) {
        if (process != service) continue;
        questions.ask({name, requests}, "org.freedesktop.DBus.Introspectable", "Introspect", {},
                      [&](const QVariant& answer) {
                          static const QRegularExpression node("<node name=\"(\\d+)_(\\d+)\"");
                          auto nodes = node.globalMatch(answer.toString());
                          while (nodes.hasNext()) {
                              auto asker = nodes.next();
                              askers.insert(processes[":" + asker.captured(1) + "." + asker.captured(2)]);
                          }
                      });
    }
    questions.finish();
    return askers;
}

} // namespace

std::vector<XWindow> AccessibleWindows::all() const {
    if (QThread::currentThread() == QCoreApplication::instance()->thread()) return WaylandWindows::all();
    std::lock_guard lock(m_looking);
    if (!m_hasNews.exchange(false) && !m_lastLook.hasExpired()) return WaylandWindows::all();
    Look look{QDBusConnection(busName)};
    auto found = look.windows();
    auto shown = look.shown();
    // On high-density screens, the X server counts pixels, and GNOME larger units.
    double scale = shown.width > 0 ? m_server.size().width() / shown.width : 0;
    if (scale <= 0) scale = 1;
    // An app whose menu could not open behind others also calls itself active. The uppermost of them really is.
    auto isActive = [](const TheirWindow& one) { return one.states.has(State::active); };
    std::ranges::stable_partition(found, isActive);
    for (auto& window : found) place(window, shown.boxes);
    std::ranges::stable_sort(found, {}, &TheirWindow::level);
    auto front = std::ranges::find_if(found, isActive);
    Known known;
    if (front != found.end()) {
        known.active = front->name();
        std::rotate(found.begin(), front, front + 1);
    }
    for (const auto& window : found) {
        std::set<int> askers;
        if (window.states.has(State::modal)) {
            auto [known, isNew] = m_askers.try_emplace(window.name());
            if (isNew) known->second = askersOf(window.pid);
            askers = known->second;
        }
        auto owner = std::ranges::find_if(
            found, [&](const TheirWindow& one) { return one.pid != window.pid && askers.contains(one.pid); });
        if (owner != found.end()) known.owners[window.name()] = owner->name();
        QRectF place = window.place;
        known.windows.emplace_back(
            window.name(), XWindow{.pid = window.pid,
                                   .title = window.title,
                                   .windowClass = window.app,
                                   .pixels = QRectF(place.topLeft() * scale, place.size() * scale).toRect(),
                                   .element = window.name(),
                                   .pixelsPerUnit = scale});
    }
    set(std::move(known));
    m_lastLook.setRemainingTime(300);
    auto windows = WaylandWindows::all();
    noteFront(windows);
    return windows;
}

// ---- Closing

// GNOME closes no window for another program, but nearly all windows draw a close button themselves.
void AccessibleWindows::close(const QString& name) {
    QDBusConnection bus(busName);
    Look look(bus);
    for (const auto& window : look.windows()) {
        auto button = window.name() == name ? look.closeButton(window) : std::nullopt;
        if (!button) continue;
        auto press = QDBusMessage::createMethodCall(button->app, button->id, AtSpi::action, "DoAction");
        press.setArguments({0});
        // Does not wait: an app that asks about unsaved work answers only after the person does.
        bus.send(press);
    }
}

// ---- Bringing forward

void AccessibleWindows::request(const QString& what, xcb_window_t window) {
    if (what == "_NET_CLOSE_WINDOW") m_worker.post([this, name = nameOf(window)] { close(name); });
    if (what != "_NET_ACTIVE_WINDOW") return;
    m_wanted = window;
    if (!m_isBringing) spawn(bringWanted(), "Bringing an app forward");
}

// Brings one window at a time: while one is still coming, it is unknown from which window to count the steps back.
Task<> AccessibleWindows::bringWanted() {
    QPointer<AccessibleWindows> self(this);
    m_isBringing = true;
    while (auto window = std::exchange(m_wanted, 0)) {
        auto windows = all();
        auto found = std::ranges::find(windows, window, &XWindow::id);
        if (found == windows.end() || active() == window) continue;
        co_await bringForward(window, found->pid);
        if (!self) co_return;
    }
    m_isBringing = false;
    activeChanged.send();
}

static Task<> pause(std::chrono::milliseconds length) {
    Completion<> over;
    QTimer::singleShot(length, [over] { over.finish(); });
    co_await outcome(over);
}

Task<bool> AccessibleWindows::comesForward(xcb_window_t window, std::chrono::milliseconds limit) {
    QPointer<AccessibleWindows> self(this);
    for (QDeadlineTimer end(limit); self && active() != window && !end.hasExpired();)
        co_await pause(std::chrono::milliseconds(5));
    bool isThere = self ? active() == window : false;
    co_return isThere;
}

// Windows that were never in front since Orvane started come after the others. The keys do not lead to panels: from a panel,
// the first step skips the most recent window, which then comes last.
int AccessibleWindows::stepsTo(xcb_window_t window) const {
    std::lock_guard lock(m_order);
    auto steps = int(std::ranges::find(m_recent, window) - m_recent.begin());
    return steps > 0 ? steps : m_reachable;
}

// Those of X11 apps that the keys lead to.
std::vector<xcb_window_t> AccessibleWindows::oldWindows() const {
    std::vector<xcb_window_t> all;
    for (const auto& window : m_server.windows()) {
        if (window.kind == XWindow::Kind::normal || window.kind == XWindow::Kind::dialog)
            all.push_back(window.id);
    }
    return all;
}

xcb_window_t AccessibleWindows::inFront() const {
    auto old = m_server.activeWindow();
    return std::ranges::count(oldWindows(), old) ? old : active();
}

void AccessibleWindows::noteFront(const std::vector<XWindow>& windows) const {
    auto all = oldWindows();
    for (const auto& window : windows) all.push_back(window.id);
    auto front = inFront();
    std::lock_guard lock(m_order);
    m_reachable = std::max(1, int(all.size()));
    std::erase_if(m_recent, [&](xcb_window_t one) { return one == front || !std::ranges::count(all, one); });
    if (front) m_recent.insert(m_recent.begin(), front);
}

xcb_window_t AccessibleWindows::lastInFront() const {
    std::lock_guard lock(m_order);
    return m_recent.empty() ? 0 : m_recent.front();
}

// Whether another window is in front now. While the person chooses one by keys, the desktop has the keyboard.
Task<bool> AccessibleWindows::isLeft(xcb_window_t window) {
    QPointer<AccessibleWindows> self(this);
    for (QDeadlineTimer end(2000); self && !inFront() && !end.hasExpired();)
        co_await pause(std::chrono::milliseconds(20));
    auto front = self ? inFront() : 0;
    co_return front&& front != window;
}

// Presses the desktop's keys for switching windows: they work for every app, and no app opens a new window. An open menu
// keeps its app in front, so each menu is closed. Gives up once another window is wanted, by Orvane or by the person.
Task<bool> AccessibleWindows::goTo(xcb_window_t window) {
    constexpr std::chrono::milliseconds usual(80);
    QPointer<AccessibleWindows> self(this);
    auto look = [this] {
        m_hasNews = true;
        return m_worker.run([this] { all(); });
    };
    auto from = lastInFront();
    // One step leads back to the person's window. Another one that comes forward is their choice.
    bool isBefore = stepsTo(window) == 1;
    int skipped = 0;
    for (int attempt = 0; attempt < 6; ++attempt) {
        bool isChosen = isBefore ? co_await isLeft(from) : false;
        if (!self) co_return false;
        if (isChosen && m_wanted == window) m_wanted = 0;
        if (isChosen || (m_wanted && m_wanted != window)) co_return true;
        auto before = active();
        auto steps = isBefore ? 1 : std::max(1, stepsTo(window) - skipped);
        bool isLent = bool(keys.goBack);
        if (isLent) isLent = co_await keys.goBack(steps);
        if (!isLent || !self) co_return false;
        bool isThere = co_await comesForward(window, usual);
        if (isThere || !self) co_return isThere;
        // A busy desktop may only be late.
        co_await look();
        if (!self) co_return false;
        if (active() == window) co_return true;
        if (active() != before) {
            // So soon, our keys did that: the person's Shift, held for a capital letter, turns the order round.
            isBefore = false;
            continue;
        }
        // The keys treat a window and its dialog as one.
        if (steps > 1) {
            ++skipped;
            continue;
        }
        keys.leaveMenu();
        isThere = co_await comesForward(window, usual);
        if (isThere || !self) co_return isThere;
        co_await look();
        if (!self) co_return false;
    }
    co_return false;
}

// If the keys fail, activates the app by its D-Bus name. The desktop allows that because a program of the person has just
// announced the app's start.
Task<> AccessibleWindows::bringForward(xcb_window_t window, int pid) {
    QPointer<AccessibleWindows> self(this);
    bool isThere = co_await goTo(window);
    if (isThere || !self) co_return;
    auto bus = QDBusConnection::sessionBus();
    Bus::Object names{"org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus"};
    auto all = co_await Bus::call(bus, names, "ListNames", {});
    const auto list = all.value_or(QVariantList()).value(0).toStringList();
    bool isCalled = false;
    for (const auto& name : list) {
        if (name.startsWith(':') || name.startsWith("org.a11y") || name.startsWith("org.freedesktop"))
            continue;
        QVariantList arguments{name};
        auto owner = co_await Bus::call(bus, names, "GetConnectionUnixProcessID", arguments);
        if (!owner || owner->value(0).toInt() != pid) continue;
        auto notice = StartNotice::announce(name);
        QVariantList data{QVariantMap{{"activation-token", notice}, {"desktop-startup-id", notice}}};
        Bus::Object app{name, "/" + QString(name).replace('.', '/').replace('-', '_'),
                        "org.freedesktop.Application"};
        auto done = co_await Bus::call(bus, app, "Activate", data);
        isCalled = done.has_value();
        if (isCalled) break;
    }
    // Other apps have no such name, and some, like GNOME's terminal, ignore the call. But when a window of ours disappears,
    // the window before it gets the keyboard back.
    if (isCalled && self) isThere = co_await comesForward(window, std::chrono::milliseconds(300));
    if (isThere) co_return;
    auto* own = QGuiApplication::focusWindow();
    if (!own) co_return;
    own->hide();
    own->show();
}

} // namespace orvane
