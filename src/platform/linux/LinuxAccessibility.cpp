#include "platform/linux/LinuxAccessibility.h"

#include "platform/ControlNumber.h"
#include "platform/linux/ElementReader.h"
#include "platform/linux/GtkPlaces.h"
#include "platform/linux/TextChanges.h"
#include "platform/linux/wayland/Session.h"

#include <QDBusMessage>
#include <QDBusVariant>
#include <QDeadlineTimer>
#include <QRegularExpression>

#include <algorithm>
#include <mutex>
#include <span>

#include <libintl.h>

namespace orvane {

using AtSpi::State;
using AtSpi::States;

// An app answers a press only after it has carried out the whole action.
static constexpr int patienceWithActions = 1000;

// Every call blocks, so it runs on one of the two workers.
class LinuxAccessibility::Bus {
public:
    Bus(const XServer& server, const LinuxDisplays& displays) : m_server(server), m_displays(displays) {}
    ~Bus() { QDBusConnection::disconnectFromBus(name); }

    std::vector<ElementHandle> windows(int pid);
    std::vector<quint64> windowIds(const ElementHandle& window);
    std::optional<ElementHandle> focused(int pid);
    std::optional<QUrl> page(const ElementHandle& window);
    ElementTree tree(const ElementHandle& root, ElementTree::Limits limits, const std::stop_token& stop);
    std::optional<ElementFacts> read(const ElementHandle& element);
    std::optional<ElementHandle> parent(const ElementHandle& element);
    std::vector<Choice> choices(const ElementHandle& list);
    bool press(const ElementHandle& element);
    bool focus(const ElementHandle& element);
    bool setText(const ElementHandle& field, const QString& text);
    bool insertText(const ElementHandle& field, const QString& text);

private:
    static constexpr auto name = "orvane-accessibility";

    QDBusConnection connection();
    std::vector<ElementHandle> apps(int pid);
    struct Known {
        ElementHandle handle;
        States states;
        QString title;
        std::optional<QRectF> frame;
        // Null if the window manager does not list it.
        const XWindow* place = nullptr;
        // The app says that this one has the keyboard.
        bool isCertain = false;

        xcb_window_t id() const { return place ? place->id : 0; }
    };
    std::deque<Known> known(int pid, const std::vector<XWindow>& stacked);
    // The app's windows, front to back.
    std::vector<XWindow> stacked(int pid) const;
    // The first shown element that fits, the outermost first.
    std::optional<ElementHandle> find(const ElementHandle& root, int most,
                                      const std::function<bool(AtSpi::Role, const States&)>& fits);
    bool isToolbarButton(const ElementHandle& element);
    template <class Value>
    Value ask(const ElementHandle& element, const QString& interface, const QString& method,
              const QVariantList& arguments = {}) {
        AtSpi::Questions questions(connection());
        Value value{};
        questions.ask(element, interface, method, arguments, AtSpi::into(value));
        questions.finish();
        return value;
    }
    QVariant property(const ElementHandle& element, const QString& interface, const QString& name);
    bool act(const ElementHandle& element, const QString& interface, const QString& method,
             const QVariantList& arguments);
    std::vector<QString> actions(const ElementHandle& element);
    bool isChosenByFocus(const ElementHandle& cell);
    bool isSheet(const ElementHandle& element);
    // The first and last place of the selection; twice the same without one.
    std::pair<int, int> selected(const ElementHandle& field);
    bool placeCaret(const ElementHandle& text);
    bool hearsOfNewText(const ElementHandle& field);
    bool setNumber(const ElementHandle& control, const QString& text);
    bool replaceText(const ElementHandle& field, const QString& text);
    bool rewrite(const ElementHandle& paragraph, QString text);

    const Toolkit& toolkit(const ElementHandle& element);
    // GTK 4 does not mark its dialogs as dialogs.
    void markDialog(ElementFacts& facts, const ElementHandle& element);
    void nameWindow(ElementFacts& window, const ElementHandle& element);
    void toPoints(ElementFacts& facts) const;
    int process(const ElementHandle& element);
    bool isBehind(const ElementHandle& element);

    // ---- Apps that do not know their place on the screen: GTK 4's, and all in a Wayland session

    bool knowsPlaces(const ElementHandle& element);

    // The frames that the app reports, from its window down to the element, and where that window is.
    struct Around {
        std::vector<QRectF> frames;
        std::optional<GtkPlaces> places;
    };
    Around around(const ElementHandle& element);
    void placeElements(ElementTree& tree);

    const XServer& m_server;
    const LinuxDisplays& m_displays;
    std::mutex m_mutex;
    std::optional<QDBusConnection> m_connection;
    // By the app's address: its window in front, and the last focused element there, which is checked first. An element in
    // another window may still claim the keyboard.
    std::map<QString, std::pair<ElementHandle, ElementHandle>> m_focused;
    // By the app's address, which no other app gets later.
    std::map<QString, const Toolkit*> m_toolkits;
};

QDBusConnection LinuxAccessibility::Bus::connection() {
    std::lock_guard lock(m_mutex);
    if (m_connection && m_connection->isConnected()) return *m_connection;
    auto question =
        QDBusMessage::createMethodCall("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress");
    auto answer = QDBusConnection::sessionBus().call(question, QDBus::Block, 2000);
    QDBusConnection::disconnectFromBus(name);
    m_connection = QDBusConnection::connectToBus(answer.arguments().value(0).toString(), name);
    return *m_connection;
}

// ---- Apps and their windows

// Compares processes, because an app that hangs does not tell its name.
std::vector<ElementHandle> LinuxAccessibility::Bus::apps(int pid) {
    auto known = ask<std::vector<ElementHandle>>(AtSpi::desktop, AtSpi::accessible, "GetChildren");
    std::vector<ElementHandle> found;
    AtSpi::Questions questions(connection());
    for (const auto& app : known) {
        questions.ask({"org.freedesktop.DBus", "/"}, "org.freedesktop.DBus", "GetConnectionUnixProcessID",
                      {app.app}, [&](const QVariant& answer) {
                          if (answer.toInt() == pid) found.push_back(app);
                      });
    }
    questions.finish();
    return found;
}

// All that the app reports, each with the window that it most likely is.
std::deque<LinuxAccessibility::Bus::Known>
LinuxAccessibility::Bus::known(int pid, const std::vector<XWindow>& stacked) {
    std::deque<Known> all;
    AtSpi::Questions questions(connection());
    for (const auto& app : apps(pid)) {
        questions.ask(app, AtSpi::accessible, "GetChildren", {}, [&](const QVariant& answer) {
            for (auto& handle : AtSpi::handles(answer)) all.push_back({std::move(handle)});
        });
    }
    questions.finish();
    for (auto& window : all) {
        questions.ask(window.handle, AtSpi::accessible, "GetState", {}, AtSpi::into(window.states));
        questions.property(window.handle, AtSpi::accessible, "Name", AtSpi::into(window.title));
        questions.ask(window.handle, AtSpi::component, "GetExtents", {AtSpi::onScreen},
                      AtSpi::into(window.frame));
    }
    questions.finish();
    std::erase_if(all, [this](const Known& window) {
        return window.states.isGone() || !window.states.has(State::visible)
               || (!window.states.has(State::showing) && !toolkit(window.handle).saysOnlyVisible);
    });

    // Both lists begin with the oldest window, which tells apart windows with the same title. The second pass places windows
    // whose titles differ, such as GTK 3's questions, or a browser's while its page changes. Windows without a title come last:
    // Chromium's hints are no windows to the window manager.
    std::ranges::stable_partition(all, [](const Known& window) { return !window.title.isEmpty(); });
    std::map<xcb_window_t, const XWindow*> left;
    for (const auto& window : stacked) {
        auto itself = std::ranges::find_if(
            all, [&](const Known& one) { return one.handle.app + one.handle.id == window.element; });
        if (itself == all.end()) {
            left[window.id] = &window;
        } else {
            itself->place = &window;
            itself->isCertain = true;
        }
    }
    for (bool byTitle : {true, false}) {
        for (auto& window : all) {
            if (window.place) continue;
            auto place = std::ranges::find_if(
                left, [&](const auto& one) { return !byTitle || one.second->title == window.title; });
            if (place == left.end()) continue;
            window.place = place->second;
            left.erase(place);
        }
    }
    // A page chooses its title, but the app knows which of its windows has the keyboard.
    auto front = std::ranges::find(all, m_server.activeWindow(), &Known::id);
    auto isActive = [](const Known& one) { return one.place && one.states.has(State::active); };
    if (front != all.end() && !front->isCertain && std::ranges::count_if(all, isActive) == 1) {
        auto active = std::ranges::find_if(all, isActive);
        std::swap(front->place, active->place);
        active->isCertain = true;
    }
    return all;
}

std::vector<XWindow> LinuxAccessibility::Bus::stacked(int pid) const {
    auto all = m_server.windows();
    std::erase_if(all, [&](const XWindow& window) { return window.pid != pid; });
    return all;
}

std::vector<ElementHandle> LinuxAccessibility::Bus::windows(int pid) {
    auto stacked = this->stacked(pid);
    auto all = known(pid, stacked);
    auto inFront = m_server.activeWindow();
    bool isAppInFront = std::ranges::count(stacked, inFront, &XWindow::id) > 0;
    // A list that opened from a toolbar is no window to the window manager, but has the keyboard.
    auto place = [&](const Known& window) -> std::ptrdiff_t {
        if (!window.place) return isAppInFront && window.states.has(State::active) ? -2 : std::ssize(stacked);
        return window.id() == inFront ? -1 : window.place - stacked.data();
    };
    std::ranges::stable_sort(all, {}, place);
    std::vector<ElementHandle> handles;
    for (auto& window : all) handles.push_back(std::move(window.handle));
    return handles;
}

static bool isNear(const QRectF& one, const QRectF& other) {
    constexpr int most = 4;
    auto apart = one.topLeft() - other.topLeft();
    auto larger = one.size() - other.size();
    return std::abs(apart.x()) <= most && std::abs(apart.y()) <= most && std::abs(larger.width()) <= most
           && std::abs(larger.height()) <= most;
}

std::vector<quint64> LinuxAccessibility::Bus::windowIds(const ElementHandle& window) {
    int pid = process(window);
    auto stacked = this->stacked(pid);
    auto all = known(pid, stacked);
    auto own = std::ranges::find(all, window, &Known::handle);
    if (own == all.end()) return {};
    // A list that opened from a toolbar belongs to the window in front.
    if (!own->place && own->states.has(State::active)) return {m_server.activeWindow()};
    if (!own->place) return {};
    if (own->isCertain) return {own->id()};
    auto others = stacked;
    auto keep = [&](const std::function<bool(const XWindow&)>& fits) {
        if (std::ranges::any_of(others, fits))
            std::erase_if(others, [&](const XWindow& one) { return !fits(one); });
    };
    keep([&](const XWindow& one) {
        return std::ranges::none_of(
            all, [&](const Known& known) { return known.isCertain && known.id() == one.id; });
    });
    if (own->frame) keep([&](const XWindow& one) { return isNear(QRectF(one.pixels), *own->frame); });
    if (std::ranges::count(all, own->title, &Known::title) == 1)
        keep([&](const XWindow& one) { return one.title == own->title; });
    std::ranges::stable_partition(others, [&](const XWindow& one) { return one.id == own->id(); });
    std::vector<quint64> ids;
    for (const auto& one : others) ids.push_back(one.id);
    return ids;
}

std::optional<ElementHandle>
LinuxAccessibility::Bus::find(const ElementHandle& root, int most,
                              const std::function<bool(AtSpi::Role, const States&)>& fits) {
    struct Seen {
        ElementHandle handle;
        AtSpi::Role role = AtSpi::Role(0);
    };
    auto shown = toolkit(root).saysOnlyVisible ? State::visible : State::showing;
    AtSpi::Questions questions(connection());
    std::deque<ElementHandle> waiting{root};
    std::optional<ElementHandle> found;
    auto lookInside = [&](const ElementHandle& element) {
        questions.ask(element, AtSpi::accessible, "GetChildren", {}, [&](const QVariant& answer) {
            for (auto& child : AtSpi::handles(answer)) waiting.push_back(std::move(child));
        });
    };
    for (int count = 0; !found;) {
        while (!waiting.empty() && !questions.areMany() && count++ < most) {
            auto seen = std::make_shared<Seen>(Seen{std::move(waiting.front())});
            waiting.pop_front();
            questions.ask(seen->handle, AtSpi::accessible, "GetRole", {},
                          [seen](const QVariant& answer) { seen->role = AtSpi::Role(answer.toUInt()); });
            questions.ask(seen->handle, AtSpi::accessible, "GetState", {}, [&, seen](const QVariant& answer) {
                States states(answer);
                if (found || !states.has(shown)) return;
                if (fits(seen->role, states)) {
                    found = seen->handle;
                } else if (!states.has(State::managesDescendants)) {
                    lookInside(seen->handle);
                } else {
                    // Such an element may be a letter with its paragraphs, or a sheet with billions of cells.
                    questions.property(seen->handle, AtSpi::accessible, "ChildCount",
                                       [&, seen](const QVariant& answer) {
                                           if (answer.toInt() <= ElementReader::mostManagedChildren)
                                               lookInside(seen->handle);
                                       });
                }
            });
        }
        if (!questions.takeAnswer()) break;
    }
    return found;
}

std::optional<ElementHandle> LinuxAccessibility::Bus::focused(int pid) {
    auto all = windows(pid);
    if (all.empty()) return {};
    auto& [window, last] = m_focused[all.front().app];
    if (std::exchange(window, all.front()) != all.front()) last = {};
    States states;
    if (!last.id.isEmpty()) states = ask<States>(last, AtSpi::accessible, "GetState");
    bool isStill = states.has(State::focused), isText = states.has(State::editable);
    // A pressed LibreOffice button still claims the keyboard that the text has. So do KDE's boxes and bars that pass it on.
    const auto& toolkit = this->toolkit(all.front());
    bool isCertain = isText || !toolkit.keepsOldFocus;
    if (isStill && isCertain) return last;
    // A window claims the focus when nothing inside it has the focus.
    auto hasKeyboard = [&toolkit](AtSpi::Role role, const States& states) {
        return states.has(State::focused) && role != AtSpi::Role::frame && role != AtSpi::Role::window
               && !(toolkit.givesTabsFocus && role == AtSpi::Role::pageTab);
    };
    std::optional<ElementHandle> found;
    if (!isCertain) {
        found = find(all.front(), 4000, [&](AtSpi::Role role, const States& states) {
            return states.has(State::editable) && hasKeyboard(role, states);
        });
    }
    if (!found) found = isStill ? last : find(all.front(), 4000, hasKeyboard);
    // In a window behind others, sheets and texts do not report the focus, and a toolbar button never keeps it for long.
    if (!isCertain && found && isToolbarButton(*found)) found.reset();
    last = found.value_or(ElementHandle());
    return found ? found : all.front();
}

bool LinuxAccessibility::Bus::isToolbarButton(const ElementHandle& element) {
    auto facts = read(element);
    auto around = facts && ElementRoles::acts(facts->role) ? parent(element) : std::nullopt;
    facts = around ? read(*around) : std::nullopt;
    return facts && facts->role == Role::toolbar;
}

std::optional<QUrl> LinuxAccessibility::Bus::page(const ElementHandle& window) {
    auto document =
        find(window, 400, [](AtSpi::Role role, const States&) { return role == AtSpi::Role::documentWeb; });
    if (!document) return {};
    auto facts = read(*document);
    return facts ? facts->address : std::nullopt;
}

// ---- Elements

const Toolkit& LinuxAccessibility::Bus::toolkit(const ElementHandle& element) {
    {
        std::lock_guard lock(m_mutex);
        auto known = m_toolkits.find(element.app);
        if (known != m_toolkits.end()) return *known->second;
    }
    ElementHandle app{element.app, "/org/a11y/atspi/accessible/root"};
    auto name = property(app, "org.a11y.atspi.Application", "ToolkitName").toString();
    // A busy app gives no name: the next call asks again.
    if (name.isEmpty()) return Toolkit::named({}, {});
    auto version = property(app, "org.a11y.atspi.Application", "Version").toString();
    const auto& toolkit = Toolkit::named(name, version);
    if (toolkit.wantsListener) {
        ElementHandle registry{AtSpi::desktop.app, "/org/a11y/atspi/registry"};
        act(registry, "org.a11y.atspi.Registry", "RegisterEvent", {"window:", QStringList(), element.app});
    }
    std::lock_guard lock(m_mutex);
    return *(m_toolkits[element.app] = &toolkit);
}

void LinuxAccessibility::Bus::toPoints(ElementFacts& facts) const {
    if (facts.frame) facts.frame = m_displays.toPoints(facts.frame->toRect());
}

void LinuxAccessibility::Bus::markDialog(ElementFacts& facts, const ElementHandle& element) {
    if (facts.role != Role::group || facts.title.isEmpty()) return;
    auto around = parent(element);
    if (!around || !around->id.endsWith("/root")) return;
    facts.role = Role::window;
    facts.subrole = Subrole::dialog;
}

// GTK 4 names some windows by their class ("ContactsMainWindow"), but people know them by their titles.
void LinuxAccessibility::Bus::nameWindow(ElementFacts& window, const ElementHandle& element) {
    auto all = m_server.windows();
    std::erase_if(all, [pid = process(element)](const XWindow& one) { return one.pid != pid; });
    if (all.size() == 1 && !all.front().title.isEmpty()) window.title = all.front().title;
}

int LinuxAccessibility::Bus::process(const ElementHandle& element) {
    return ask<int>({"org.freedesktop.DBus", "/"}, "org.freedesktop.DBus", "GetConnectionUnixProcessID",
                    {element.app});
}

bool LinuxAccessibility::Bus::knowsPlaces(const ElementHandle& element) {
    if (toolkit(element).countsPlacesFromWindow) return false;
    if (!Session::isWayland()) return true;
    auto windows = m_server.windows();
    auto window = std::ranges::find(windows, process(element), &XWindow::pid);
    return window == windows.end() || window->knowsItsPlace;
}

LinuxAccessibility::Bus::Around LinuxAccessibility::Bus::around(const ElementHandle& element) {
    constexpr int deepest = 100;
    Around around;
    auto window = element;
    for (int depth = 0; depth < deepest; ++depth) {
        AtSpi::Questions questions(connection());
        std::optional<QRectF> frame;
        std::optional<ElementHandle> parent;
        questions.ask(window, AtSpi::component, "GetExtents", {AtSpi::inWindow}, AtSpi::into(frame));
        questions.property(window, AtSpi::accessible, "Parent", AtSpi::into(parent));
        questions.finish();
        around.frames.insert(around.frames.begin(), frame.value_or(QRectF()));
        if (!parent || parent->id.endsWith("/root")) break;
        window = *parent;
    }
    auto title = property(window, AtSpi::accessible, "Name").toString();
    around.places.emplace(m_server, process(element), title, around.frames.front());
    return around;
}

void LinuxAccessibility::Bus::placeElements(ElementTree& tree) {
    auto around = this->around(tree.elements.front().handle);
    around.frames.pop_back();
    // The frames from the window down to the current element.
    auto frames = around.frames;
    for (auto& element : tree.elements) {
        frames.resize(around.frames.size() + size_t(element.depth));
        frames.push_back(element.frame.value_or(QRectF()));
        if (element.frame) element.frame = around.places->toPixels(frames);
        toPoints(element);
    }
}

std::optional<ElementFacts> LinuxAccessibility::Bus::read(const ElementHandle& element) {
    AtSpi::Questions questions(connection());
    const auto& toolkit = this->toolkit(element);
    ElementReader reader(questions, toolkit);
    reader.knowsPlaces = knowsPlaces(element);
    std::optional<ElementFacts> facts;
    reader.read(element, {}, [&](ElementReader::Answer answer) { facts = std::move(answer.facts); });
    questions.finish();
    if (!facts) return facts;
    if (toolkit.namesByClass) markDialog(*facts, element);
    if (facts->frame && !reader.knowsPlaces) {
        auto around = this->around(element);
        facts->frame = around.places->toPixels(around.frames);
    }
    toPoints(*facts);
    return facts;
}

// Toolkits report a text twice: as the name of a button or paragraph, and as a text element inside it.
static bool isSaidAlready(const ElementFacts& text, const ElementFacts* parent) {
    if (text.role != Role::staticText || !parent) return false;
    bool isTold =
        ElementRoles::actionable.contains(parent->role) || ElementRoles::text.contains(parent->role);
    return isTold
           && (parent->label().contains(text.label()) || parent->value.value_or("").contains(text.label()));
}

// Chromium has no element for the scrolling part of its window, but the group around the page is as large.
static void markScrolling(ElementTree& tree) {
    for (auto& page : tree.elements) {
        if (page.role != Role::webArea || page.parent < 0) continue;
        auto& around = tree.elements[size_t(page.parent)];
        if (around.role == Role::group && around.frame) around.role = Role::scrollArea;
    }
}

// Apps that draw their own window frame name its buttons in GTK's words and put them at the top.
static void markWindowButtons(ElementTree& tree) {
    constexpr int tallestFrame = 60;
    static const auto names = [] {
        std::set<QString> names;
        for (const char* name : {"Close", "Minimize", "Maximize", "Restore"}) {
            for (const char* catalogue : {"gtk30", "gtk40"})
                names.insert(QString::fromUtf8(::dgettext(catalogue, name)));
            names.insert(name);
        }
        return names;
    }();
    if (tree.elements.empty() || !tree.elements.front().frame) return;
    double top = tree.elements.front().frame->top();
    for (size_t i = 0; i < tree.elements.size(); ++i) {
        auto& one = tree.elements[i];
        if (one.role == Role::webArea) i = size_t(one.end) - 1;
        bool isAtTop = one.frame && one.frame->bottom() <= top + tallestFrame;
        if (one.role == Role::button && isAtTop && names.contains(one.label()))
            one.subrole = Subrole::windowButton;
    }
}

// LibreOffice names the small box around a control instead of the control.
static void nameFromAround(ElementTree& tree) {
    for (auto& element : tree.elements) {
        if (!ElementRoles::actionable.contains(element.role) || !element.label().isEmpty()) continue;
        for (int i = element.parent; i >= 0; i = tree.elements[size_t(i)].parent) {
            const auto& around = tree.elements[size_t(i)];
            if (around.role != Role::group || !around.frame || around.frame->height() > 60) break;
            element.title = around.label();
            if (!element.title.isEmpty()) break;
        }
    }
}

// A pressed button in a LibreOffice toolbar still claims the keyboard while the text or the sheet has it.
static void markKeyboard(ElementTree& tree) {
    for (auto& one : tree.elements) {
        bool isInToolbar = one.parent >= 0 && tree.elements[size_t(one.parent)].role == Role::toolbar;
        if (isInToolbar && ElementRoles::acts(one.role)) one.focused = false;
    }
}

// Some fields in LibreOffice's dialogs have no name but the text to their left.
static void nameFromBeside(ElementTree& tree) {
    static const std::set<Role> others{Role::popUpButton, Role::incrementor, Role::slider, Role::checkBox};
    std::vector<ElementTree::Element*> fields, texts;
    for (size_t i = 0; i < tree.elements.size(); ++i) {
        auto& one = tree.elements[i];
        // Pages name their own fields.
        if (one.role == Role::webArea) i = size_t(one.end) - 1;
        if (!one.frame || one.frame->isEmpty()) continue;
        if (ElementRoles::editable.contains(one.role) || others.contains(one.role)) fields.push_back(&one);
        if (one.role == Role::staticText && !one.label().isEmpty()) texts.push_back(&one);
    }
    for (auto* field : fields) {
        if (!field->title.isEmpty() || !field->placeholder.isEmpty()) continue;
        const ElementFacts* nearest = nullptr;
        auto lookAt = [&](const ElementFacts* one) {
            bool isBefore = one->frame->right() <= field->frame->left() + 2
                            && one->frame->top() < field->frame->center().y()
                            && one->frame->bottom() > field->frame->center().y();
            if (isBefore && (!nearest || one->frame->right() > nearest->frame->right())) nearest = one;
        };
        std::ranges::for_each(texts, lookAt);
        std::ranges::for_each(fields, lookAt);
        if (nearest && nearest->role == Role::staticText) field->title = nearest->label();
    }
}

// GTK 4 gives no names to the rows and cells of its lists: people know them by the first text in each.
static void nameFromInside(ElementTree& tree) {
    static const std::set<Role> entries{Role::row, Role::cell};
    for (size_t i = 0; i < tree.elements.size(); ++i) {
        auto& row = tree.elements[i];
        if (!entries.contains(row.role) || !row.label().isEmpty()) continue;
        auto inside = std::span(tree.elements).subspan(i + 1, size_t(row.end) - i - 1);
        auto text = std::ranges::find_if(inside, [](const ElementFacts& one) {
            return one.role == Role::staticText && !one.label().isEmpty();
        });
        if (text != inside.end()) row.title = text->label();
    }
}

// Browsers name a cell after the link, button or field inside it. GTK 4 puts a menu's button into another one that does nothing.
static void nameOnce(ElementTree& tree) {
    for (size_t i = 0; i < tree.elements.size(); ++i) {
        auto& around = tree.elements[i];
        if ((around.role != Role::cell && around.role != Role::button) || around.focused) continue;
        auto inside = std::span(tree.elements).subspan(i + 1, size_t(around.end) - i - 1);
        bool isTold = std::ranges::any_of(inside, [&](const ElementFacts& one) {
            return ElementRoles::actionable.contains(one.role) && one.label() == around.label();
        });
        if (!isTold) continue;
        around.role = Role::group;
        around.title.clear();
        around.description.clear();
    }
}

ElementTree LinuxAccessibility::Bus::tree(const ElementHandle& root, ElementTree::Limits limits,
                                          const std::stop_token& stop) {
    static const std::set<Role> scrolls{Role::webArea, Role::scrollArea};
    // Thunderbird's lists of a letter's addresses and files scroll without saying so.
    static const std::set<Role> scrollsUnsaid{Role::webArea, Role::scrollArea, Role::toolbar, Role::list};
    const auto& toolkit = this->toolkit(root);
    const auto& scrolling = toolkit.hidesScrolling ? scrollsUnsaid : scrolls;
    AtSpi::Questions questions(connection());
    ElementReader reader(questions, toolkit);
    ElementWalk walk(root, limits.elements);
    QDeadlineTimer deadline(std::chrono::duration_cast<std::chrono::milliseconds>(limits.time));
    auto popups = m_server.popups();
    reader.hasSilentMenu =
        toolkit.confusesMenus && std::ranges::count(popups, process(root), &XWindow::pid) > 0;
    reader.knowsPlaces = knowsPlaces(root);
    bool answers = false;
    int withoutPlace = 0;
    questions.ask(root, AtSpi::accessible, "GetState", {},
                  [&](const QVariant& answer) { answers = !States(answer).isGone(); });
    // Chromium reports its pages only after somebody has asked for attributes.
    questions.ask(root, AtSpi::accessible, "GetAttributes", {}, [](const QVariant&) {});
    questions.finish();
    if (!answers) return {.complete = false};
    questions.waitUntil(deadline);
    // The elements of the menu, without those of its submenus.
    std::vector<ElementHandle> inMenu;
    while (!deadline.hasExpired()) {
        throwIfStopped(stop);
        while (!questions.areMany()) {
            auto next = walk.next();
            if (!next) break;
            auto element = std::make_shared<ElementWalk::Next>(std::move(*next));
            auto mayScroll = [&walk, &scrolling, element] { return walk.isInside(*element, scrolling); };
            bool isInMenu = std::ranges::count(inMenu, element->handle) > 0;
            reader.read(element->handle, {mayScroll, isInMenu},
                        [&, mayScroll, isInMenu, element, this](ElementReader::Answer answer) {
                            auto& facts = answer.facts;
                            if (limits.menu == element->handle
                                || (isInMenu && facts && facts->role != Role::menuItem))
                                std::ranges::copy(answer.children, std::back_inserter(inMenu));
                            withoutPlace += answer.isNowhere && mayScroll();
                            if (!facts
                                || (answer.children.empty() && isSaidAlready(*facts, walk.parent(*element))))
                                return walk.skip();
                            // Where the app does not know its places, placeElements() sets them at the end.
                            if (reader.knowsPlaces) toPoints(*facts);
                            walk.add(std::move(*element), std::move(*facts), std::move(answer.children));
                        });
        }
        if (!questions.takeAnswer()) break;
    }
    auto tree = walk.finish();
    tree.withoutPlace = withoutPlace;
    if (!reader.knowsPlaces && !tree.elements.empty()) placeElements(tree);
    if (toolkit.namesByClass && !tree.elements.empty()) {
        auto& window = tree.elements.front();
        markDialog(window, root);
        if (window.role == Role::window && !window.title.isEmpty()) nameWindow(window, root);
        if (std::ranges::count(tree.elements, QString("open-panel"), &ElementFacts::identifier))
            window.identifier = "open-panel";
    }
    markScrolling(tree);
    markWindowButtons(tree);
    if (toolkit.toolbarsKeepFocus) markKeyboard(tree);
    nameFromAround(tree);
    nameFromBeside(tree);
    if (toolkit.namesByClass) nameFromInside(tree);
    nameOnce(tree);
    return tree;
}

QVariant LinuxAccessibility::Bus::property(const ElementHandle& element, const QString& interface,
                                           const QString& name) {
    AtSpi::Questions questions(connection());
    QVariant value;
    questions.property(element, interface, name, [&](const QVariant& answer) { value = answer; });
    questions.finish();
    return value;
}

std::optional<ElementHandle> LinuxAccessibility::Bus::parent(const ElementHandle& element) {
    return AtSpi::handle(property(element, AtSpi::accessible, "Parent"));
}

// Browsers and toolkits put the choices one level deeper, in the list's menu.
std::vector<Accessibility::Choice> LinuxAccessibility::Bus::choices(const ElementHandle& list) {
    constexpr size_t most = 1000;
    static const std::set<AtSpi::Role> entries{AtSpi::Role::menuItem, AtSpi::Role::listItem,
                                               AtSpi::Role::tableCell, AtSpi::Role::pageTab};
    struct Seen {
        Choice choice;
        AtSpi::Role role = AtSpi::Role(0);
    };
    std::vector<Choice> all;
    std::vector<ElementHandle> around{list};
    for (int floor = 0; floor < 3 && all.empty() && !around.empty(); ++floor) {
        std::deque<Seen> inside;
        AtSpi::Questions questions(connection());
        for (const auto& one : around) {
            questions.ask(one, AtSpi::accessible, "GetChildren", {}, [&](const QVariant& answer) {
                for (auto& handle : AtSpi::handles(answer)) {
                    if (inside.size() < most) inside.push_back({{.entry = std::move(handle)}});
                }
            });
        }
        questions.finish();
        for (auto& seen : inside) {
            questions.ask(seen.choice.entry, AtSpi::accessible, "GetRole", {}, AtSpi::into(seen.role));
            questions.property(seen.choice.entry, AtSpi::accessible, "Name", AtSpi::into(seen.choice.name));
            questions.ask(seen.choice.entry, AtSpi::accessible, "GetState", {},
                          [&seen](const QVariant& answer) {
                              seen.choice.isChosen = States(answer).has(State::selected);
                          });
        }
        questions.finish();
        around.clear();
        for (auto& seen : inside) {
            around.push_back(seen.choice.entry);
            if (entries.contains(seen.role) && !seen.choice.name.isEmpty())
                all.push_back(std::move(seen.choice));
        }
    }
    if (all.empty() || std::ranges::any_of(all, &Choice::isChosen)) return all;
    // GTK 3 marks no entry, but names the list after the chosen one.
    auto facts = read(list);
    auto shown = facts ? facts->value.value_or(facts->title) : QString();
    auto chosen = std::ranges::find(all, shown, &Choice::name);
    if (chosen != all.end()) chosen->isChosen = true;
    return all;
}

// ---- Acting

bool LinuxAccessibility::Bus::act(const ElementHandle& element, const QString& interface,
                                  const QString& method, const QVariantList& arguments) {
    auto message = QDBusMessage::createMethodCall(element.app, element.id, interface, method);
    message.setArguments(arguments);
    message.setAutoStartService(false);
    auto answer = connection().call(message, QDBus::Block, patienceWithActions);
    if (answer.type() == QDBusMessage::ReplyMessage) return answer.arguments().value(0, true).toBool();
    return answer.errorName().endsWith(".NoReply") || answer.errorName().endsWith(".Timeout");
}

std::vector<QString> LinuxAccessibility::Bus::actions(const ElementHandle& element) {
    constexpr int most = 10;
    std::vector<QString> names(
        size_t(std::clamp(property(element, AtSpi::action, "NActions").toInt(), 0, most)));
    AtSpi::Questions questions(connection());
    for (size_t i = 0; i < names.size(); ++i) {
        questions.ask(element, AtSpi::action, "GetName", {int(i)},
                      [&names, i](const QVariant& name) { names[i] = name.toString(); });
    }
    questions.finish();
    return names;
}

// True in a sheet and in Evolution's list of letters, which reports each letter one row too high for a click.
bool LinuxAccessibility::Bus::isChosenByFocus(const ElementHandle& cell) {
    auto table = parent(cell);
    if (!table) return false;
    bool isTree = ask<AtSpi::Role>(*table, AtSpi::accessible, "GetRole") == AtSpi::Role::treeTable;
    if (isTree && toolkit(cell).misplacesRows) return true;
    return isSheet(*table);
}

bool LinuxAccessibility::Bus::isSheet(const ElementHandle& element) {
    return ask<States>(element, AtSpi::accessible, "GetState").has(State::managesDescendants)
           && property(element, AtSpi::accessible, "ChildCount").toInt() > ElementReader::mostManagedChildren;
}

// Uses the action that equals a click. GTK 4 also lists what its keys do ("clipboard.copy", "listitem.scroll-to"). Qt also lists
// actions that give the keyboard, or that change a switch without telling the app.
bool LinuxAccessibility::Bus::press(const ElementHandle& element) {
    static const std::set<QString> others{"SetFocus", "Toggle", "expand", "collapse"};
    auto facts = read(element);
    if (!facts || !facts->enabled) return false;
    if (facts->role == Role::textArea) return placeCaret(element);
    // A field's action does what Return does there: it could send a message.
    if (ElementRoles::editable.contains(facts->role)) return focus(element);
    auto names = actions(element);
    auto does = [&](int action) { return act(element, AtSpi::action, "DoAction", {action}); };
    auto unfolding = std::ranges::find(names, "expand or contract");
    if (unfolding != names.end()) {
        // A row of a GTK list. Its other actions open it like a double click: only a real click chooses it.
        if (facts->isFolded) does(int(unfolding - names.begin()));
        return false;
    }
    auto isClick = [](const QString& name) { return !others.contains(name) && !name.contains('.'); };
    auto found = std::ranges::find_if(names, isClick);
    if (found != names.end()) return does(int(found - names.begin()));
    return facts->role == Role::cell && isChosenByFocus(element) && focus(element);
}

bool LinuxAccessibility::Bus::isBehind(const ElementHandle& element) {
    auto inFront = m_server.activeWindow();
    auto front = m_server.describe({inFront});
    int pid = process(element);
    if (front.empty() || front.front().pid != pid) return !front.empty();
    if (stacked(pid).size() < 2) return false;
    // The person may be in another window of the same app.
    constexpr int deepest = 100;
    auto window = element;
    for (int depth = 0; depth < deepest; ++depth) {
        auto around = parent(window);
        if (!around || around->id.endsWith("/root")) break;
        window = *around;
    }
    return !std::ranges::count(windowIds(window), inFront);
}

// To take the focus, GTK, LibreOffice and Chromium come to the front, where they would catch what the person is typing.
bool LinuxAccessibility::Bus::focus(const ElementHandle& element) {
    if (!toolkit(element).staysBehind && isBehind(element)) return false;
    // A sheet keeps its selection, and a text would go to the first of those cells.
    auto table = parent(element);
    if (table && isSheet(*table)) act(*table, AtSpi::selection, "ClearSelection", {});
    return act(element, AtSpi::component, "GrabFocus", {});
}

std::pair<int, int> LinuxAccessibility::Bus::selected(const ElementHandle& field) {
    QVariantList ends;
    AtSpi::Questions questions(connection());
    questions.ask(field, AtSpi::textInterface, "GetSelection", {0},
                  [&](const QVariant& answer) { ends = answer.toList(); });
    questions.finish();
    return {ends.value(0).toInt(), ends.value(1).toInt()};
}

// As after a click, nothing stays selected. The focus alone would stretch a selection in LibreOffice up to this paragraph, and
// the next text would replace all of it.
bool LinuxAccessibility::Bus::placeCaret(const ElementHandle& text) {
    int caret = property(text, AtSpi::textInterface, "CaretOffset").toInt();
    auto [start, end] = selected(text);
    if (start < end) caret = end;
    // The caret is elsewhere.
    if (caret < 0) caret = property(text, AtSpi::textInterface, "CharacterCount").toInt();
    if (!focus(text)) return false;
    act(text, AtSpi::textInterface, "RemoveSelection", {0});
    act(text, AtSpi::textInterface, "SetCaretOffset", {caret});
    return true;
}

// Where one-line fields miss new text, only text areas and number fields notice it.
bool LinuxAccessibility::Bus::hearsOfNewText(const ElementHandle& field) {
    if (!toolkit(field).missesNewText) return true;
    auto facts = read(field);
    return facts && (facts->role == Role::textArea || facts->role == Role::incrementor);
}

// A slider has no text, and text written into a number field counts only after the person leaves the field.
bool LinuxAccessibility::Bus::setNumber(const ElementHandle& control, const QString& text) {
    auto number = ControlNumber::in(text);
    if (!number) return false;
    auto role = ask<AtSpi::Role>(control, AtSpi::accessible, "GetRole");
    bool isHeard = role == AtSpi::Role::spinButton && !toolkit(control).missesNewNumbers;
    if (!isHeard && role != AtSpi::Role::slider) return false;
    return act(control, "org.freedesktop.DBus.Properties", "Set",
               {AtSpi::value, "CurrentValue", QVariant::fromValue(QDBusVariant(*number))});
}

bool LinuxAccessibility::Bus::replaceText(const ElementHandle& field, const QString& text) {
    int length = property(field, AtSpi::textInterface, "CharacterCount").toInt();
    if (length > 0 && !act(field, AtSpi::editableText, "DeleteText", {0, length})) return false;
    return text.isEmpty()
           || act(field, AtSpi::editableText, "InsertText", {0, text, int(text.toUtf8().size())});
}

bool LinuxAccessibility::Bus::setText(const ElementHandle& field, const QString& text) {
    if (setNumber(field, text)) return true;
    if (toolkit(field).takesNewTextForSaved) return replaceText(field, text);
    if (!hearsOfNewText(field)) return false;
    bool isParagraph = ask<AtSpi::Role>(field, AtSpi::accessible, "GetRole") == AtSpi::Role::paragraph;
    return isParagraph ? rewrite(field, text) : act(field, AtSpi::editableText, "SetTextContents", {text});
}

// LibreOffice takes no change that touches the number of a list's entry, which it reports as a part of the text: "2. Milk".
// Where the formats differ, only the words that changed are written, so that bold words, pictures and footnotes stay.
bool LinuxAccessibility::Bus::rewrite(const ElementHandle& paragraph, QString text) {
    static const QRegularExpression number(R"(^(?:\w{1,5}[.)]|\S)\s+$)");
    auto old = ask<QString>(paragraph, AtSpi::textInterface, "GetText", {0, -1});
    AtSpi::Questions questions(connection());
    auto endOfFormat = [&](qsizetype start) {
        int end = 0;
        questions.ask(paragraph, AtSpi::textInterface, "GetAttributeRun", {int(start), false},
                      [&](const QVariant& answer) { end = answer.toList().value(2).toInt(); });
        questions.finish();
        return end;
    };
    qsizetype start = 0, end = endOfFormat(0);
    if (end < old.size() && old.first(end).contains(number)) {
        if (text.startsWith(old.first(end))) text.remove(0, end);
        start = end;
        end = endOfFormat(start);
    }
    auto own = old.sliced(start);
    bool hasOneFormat = end >= old.size() && !own.contains(TextChange::object);
    auto all = hasOneFormat ? std::vector{TextChange{0, own.size(), text}} : changes(own, text);
    for (auto one = all.rbegin(); one != all.rend(); ++one) {
        int from = int(start + one->start), to = from + int(one->length);
        auto bytes = int(one->text.toUtf8().size());
        // Behind the old words, the new ones get their format.
        if (bytes > 0 && !act(paragraph, AtSpi::editableText, "InsertText", {to, one->text, bytes}))
            return false;
        if (from < to && !act(paragraph, AtSpi::editableText, "DeleteText", {from, to})) return false;
    }
    return true;
}

bool LinuxAccessibility::Bus::insertText(const ElementHandle& field, const QString& text) {
    if (!hearsOfNewText(field)) return false;
    int caret = property(field, AtSpi::textInterface, "CaretOffset").toInt();
    auto [start, end] = selected(field);
    if (start < end) {
        if (!act(field, AtSpi::editableText, "DeleteText", {start, end})) return false;
        caret = start;
    }
    return act(field, AtSpi::editableText, "InsertText", {caret, text, int(text.toUtf8().size())});
}

// ---- The port

LinuxAccessibility::LinuxAccessibility(const XServer& server, const LinuxDisplays& displays)
    : m_bus(std::make_unique<Bus>(server, displays)) {}

LinuxAccessibility::~LinuxAccessibility() = default;

void LinuxAccessibility::switchOn() {
    if (std::exchange(m_isOn, true)) return;
    auto message = QDBusMessage::createMethodCall("org.a11y.Bus", "/org/a11y/bus",
                                                  "org.freedesktop.DBus.Properties", "Set");
    message.setArguments({"org.a11y.Status", "IsEnabled", QVariant::fromValue(QDBusVariant(true))});
    QDBusConnection::sessionBus().asyncCall(message);
}

Task<std::vector<ElementHandle>> LinuxAccessibility::windows(int pid) {
    return m_single.run([=, this] { return m_bus->windows(pid); });
}

Task<std::vector<quint64>> LinuxAccessibility::windowIds(ElementHandle window) {
    return m_single.run([=, this] { return m_bus->windowIds(window); });
}

Task<std::optional<ElementHandle>> LinuxAccessibility::focused(int pid) {
    return m_single.run([=, this] { return m_bus->focused(pid); });
}

Task<std::optional<QUrl>> LinuxAccessibility::page(ElementHandle window) {
    return m_single.run([=, this] { return m_bus->page(window); });
}

Task<ElementTree> LinuxAccessibility::tree(ElementHandle root, ElementTree::Limits limits,
                                           std::stop_token stop) {
    return m_whole.run([=, this] { return m_bus->tree(root, limits, stop); }, stop);
}

Task<std::optional<ElementFacts>> LinuxAccessibility::read(ElementHandle element) {
    return m_single.run([=, this] { return m_bus->read(element); });
}

Task<std::optional<ElementHandle>> LinuxAccessibility::parent(ElementHandle element) {
    return m_single.run([=, this] { return m_bus->parent(element); });
}

Task<std::vector<Accessibility::Choice>> LinuxAccessibility::choices(ElementHandle list) {
    return m_single.run([=, this] { return m_bus->choices(list); });
}

Task<bool> LinuxAccessibility::press(ElementHandle element, std::stop_token stop) {
    return m_single.run([=, this] { return m_bus->press(element); }, stop);
}

Task<bool> LinuxAccessibility::focus(ElementHandle element, std::stop_token stop) {
    return m_single.run([=, this] { return m_bus->focus(element); }, stop);
}

Task<bool> LinuxAccessibility::setText(ElementHandle field, QString text, std::stop_token stop) {
    return m_single.run([=, this] { return m_bus->setText(field, text); }, stop);
}

Task<bool> LinuxAccessibility::insertText(ElementHandle field, QString text, std::stop_token stop) {
    return m_single.run([=, this] { return m_bus->insertText(field, text); }, stop);
}

} // namespace orvane
