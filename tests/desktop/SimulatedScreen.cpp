/*
 * Answers accessibility queries and applies keys and clicks to apps, windows and elements held in
 * memory, which both classes reach through the same SimulatedApps. Ids and frames are worked out
 * on demand: giveIds numbers new elements, layOut gives them rectangles, and find turns a handle
 * back into pointers. Those pointers can go stale during a wait, so calls that depend on the app's
 * answer wait first and look things up afterwards. Keys go to the focused element of the reached
 * window, while a click finds its element by position and ends in pressOn, as an accessibility
 * press does.
 */
#include "desktop/SimulatedScreen.h"

#include "platform/ControlNumber.h"

#include <algorithm>

namespace orvane {

// ---- Where elements are

// An element with its surroundings. Without an element, the window itself.
struct SimulatedAccessibility::Place {
    // find() sets app and window in whatever it returns; element stays null when the handle names
    // a window, so callers test it before use.
    SimulatedApp* app = nullptr;
    SimulatedWindow* window = nullptr;
    SimulatedElement* element = nullptr;
    // 0 stands for the window.
    int parent = 0;
};

// The counter is shared by all windows and starts at 1, which leaves 0 free to mean "no id yet",
// "no focus" or "the window". Elements that have an id keep it, so handles given out earlier still
// work after a test adds elements.
static void giveIds(std::list<SimulatedElement>& elements) {
    static int last = 0;
    for (auto& element : elements) {
        if (element.id == 0) element.id = ++last;
        giveIds(element.children);
    }
}

// Searches depth first and also returns the id of the direct parent: button 7 inside group 4 gives
// {button, 4}, and a top-level element gives parent 0. The pointer is null if the id is not there.
static std::pair<SimulatedElement*, int> withId(std::list<SimulatedElement>& elements, int id,
                                                int parent = 0) {
    for (auto& element : elements) {
        if (element.id == id) return {&element, parent};
        if (auto inside = withId(element.children, id, element.id); inside.first) return inside;
    }
    return {};
}

// The prefix keeps window 5 ("window 5") apart from element 5 ("5") in the same app.
static ElementHandle handle(const SimulatedApp& app, const SimulatedWindow& window) {
    return {QString::number(app.pid), "window " + QString::number(window.id)};
}
static ElementHandle handle(const SimulatedApp& app, int element) {
    return {QString::number(app.pid), QString::number(element)};
}

// Elements without a place get rows of a button's height and the full width.
static void layOut(std::list<SimulatedElement>& elements, const QRectF& window, int& row,
                   std::map<int, QRectF>& frames) {
    for (auto& element : elements) {
        int first = row;
        layOut(element.children, window, row, frames);
        // An element whose children took no rows takes one itself, even if it has its own frame. A
        // group of two buttons at row 0 spans rows 0 and 1: it starts 40 below the window's top
        // and is 2 * 30 - 6 = 54 high, and its buttons are 24 high, at 40 and 70.
        if (row == first) ++row;
        frames[element.id] = element.frame.value_or(QRectF(window.x() + 10, window.y() + 40 + first * 30,
                                                           window.width() - 20, (row - first) * 30 - 6));
    }
}

static std::map<int, QRectF> frames(SimulatedWindow& window) {
    // The map is keyed by id, so new elements need their numbers first; otherwise they would all
    // share the entry for 0.
    giveIds(window.elements);
    std::map<int, QRectF> all;
    int row = 0;
    layOut(window.elements, window.bounds, row, all);
    return all;
}

static ElementFacts facts(const SimulatedWindow& window) {
    return {.role = Role::window,
            .subrole = window.subrole,
            .title = window.title,
            .frame = window.bounds,
            .focused = false};
}

static ElementFacts facts(const SimulatedWindow& window, const SimulatedElement& element,
                          const QRectF& frame) {
    ElementFacts facts{.role = element.role,
                       .subrole = element.subrole,
                       .title = element.title,
                       .description = element.description,
                       .placeholder = element.placeholder,
                       .identifier = element.identifier,
                       .value = element.value,
                       .frame = frame,
                       .focused = element.id == window.focused,
                       .selected = element.selected,
                       .enabled = element.enabled,
                       .isDefault = element.isDefault,
                       .address = element.address};
    if (element.isAllSelected) facts.selectedText = element.value.value_or("");
    // Dropped before the step for empty fields, so a secure field whose role is editable reports
    // an empty text as its value.
    if (facts.isSecure()) facts.value.reset();
    // An empty field has an empty text as its value.
    if (!facts.value && ElementRoles::editable.contains(facts.role)) facts.value = "";
    return facts;
}

std::optional<SimulatedAccessibility::Place> SimulatedAccessibility::find(const ElementHandle& wanted) {
    auto* app = m_apps.find(wanted.app.toInt());
    if (!app) return {};
    for (auto& window : app->windows) {
        if (handle(*app, window) == wanted) return Place{app, &window};
        // Must come before the search: a handle that is not a number is read as 0, and elements
        // without an id would match it.
        giveIds(window.elements);
        if (auto [element, parent] = withId(window.elements, wanted.id.toInt()); element)
            return Place{app, &window, element, parent};
    }
    return {};
}

// Waits as long as the app takes, but no longer than patience. With a patience of 300 ms, an app
// that needs 500 ms costs 300 ms and gives false, while one that needs exactly 300 ms still
// answers. The app is looked up again at the end because it may quit during the wait.
Task<bool> SimulatedAccessibility::answers(QString pid) {
    auto* app = m_apps.find(pid.toInt());
    if (!app) co_return false;
    auto takes = app->answersAfter;
    if (takes > Duration(0)) co_await m_clock.sleep(std::min(takes, patience));
    co_return (takes <= patience && m_apps.find(pid.toInt()));
}

// ---- Reading

Task<std::vector<ElementHandle>> SimulatedAccessibility::windows(int pid) {
    std::vector<ElementHandle> all;
    bool answered = co_await answers(QString::number(pid));
    if (!answered) co_return all;
    auto* app = m_apps.find(pid);
    std::vector<const SimulatedWindow*> windows;
    for (const auto& window : app->windows) windows.push_back(&window);
    // Sorts pointers, so the app's own order stays as it is. Higher levels come first and equal
    // levels keep their order: levels 0, 3, 0 give the second, first and third window.
    std::ranges::stable_sort(windows, std::greater(), &SimulatedWindow::level);
    for (const auto* window : windows) all.push_back(handle(*app, *window));
    co_return all;
}

Task<std::vector<quint64>> SimulatedAccessibility::windowIds(ElementHandle window) {
    std::vector<quint64> ids;
    auto place = find(window);
    if (!place) co_return ids;
    // Stays 0 unless this app is in front. Say windows 4, 5 and 6 share a title and 4 has the
    // keyboard: asking for 4 gives {4}, but asking for 5 gives {5, 6}, because only 4 can be ruled
    // out.
    auto inFront = m_apps.inFront() == place->app ? place->app->window().id : 0;
    if (place->window->id == inFront) co_return std::vector{inFront};
    for (const auto& one : place->app->windows) {
        if (one.title == place->window->title && one.id != inFront) ids.push_back(one.id);
    }
    co_return ids;
}

Task<std::optional<ElementHandle>> SimulatedAccessibility::focused(int pid) {
    bool answered = co_await answers(QString::number(pid));
    auto* app = answered ? m_apps.find(pid) : nullptr;
    if (!app || app->windows.empty()) co_return std::nullopt;
    auto& window = app->window();
    // A window without a focused element, marked by 0, answers with its own handle.
    co_return window.focused ? handle(*app, window.focused) : handle(*app, window);
}

// Depth first; the first web area reached ends the search on its level, so a web area nested in
// another one is not looked at.
static std::optional<QUrl> pageIn(const std::list<SimulatedElement>& elements) {
    for (const auto& element : elements) {
        if (element.role == Role::webArea) return element.address;
        if (auto inside = pageIn(element.children)) return inside;
    }
    return {};
}

Task<std::optional<QUrl>> SimulatedAccessibility::page(ElementHandle window) {
    bool answered = co_await answers(window.app);
    auto place = answered ? find(window) : std::nullopt;
    co_return place ? pageIn(place->window->elements) : std::nullopt;
}

Task<ElementTree> SimulatedAccessibility::tree(ElementHandle root, ElementTree::Limits limits,
                                               std::stop_token stop) {
    bool answered = co_await answers(root.app);
    // Checked after the wait, so a stop requested meanwhile ends the call before any element is
    // read.
    throwIfStopped(stop);
    auto place = answered ? find(root) : std::nullopt;
    // An empty tree is complete if the app answered and the root no longer exists, and incomplete
    // if the app gave no answer.
    if (!place) co_return ElementTree{.complete = answered};
    auto& window = *place->window;
    auto where = frames(window);
    std::map<QString, SimulatedElement*> known;
    // Registers each child while making its handle, so the walk can later get from the handle back
    // to the element.
    auto children = [&](std::list<SimulatedElement>& elements) {
        std::vector<ElementHandle> handles;
        for (auto& element : elements) {
            handles.push_back(handle(*place->app, element.id));
            known[handles.back().id] = &element;
        }
        return handles;
    };
    if (place->element) known[root.id] = place->element;
    ElementWalk walk(root, limits.elements);
    while (auto next = walk.next()) {
        auto found = known.find(next->handle.id);
        // The root element and all children are registered before the walk reaches them, so an
        // unknown handle can only be the window that the walk started from.
        if (found == known.end()) {
            walk.add(std::move(*next), facts(window), children(window.elements));
        } else {
            auto& element = *found->second;
            // Such an element is still listed, but its children appear only when the limits name
            // it as the menu to look into.
            bool isClosed = element.staysClosed && limits.menu != next->handle;
            walk.add(std::move(*next), facts(window, element, where[element.id]),
                     isClosed ? std::vector<ElementHandle>() : children(element.children));
        }
    }
    co_return walk.finish();
}

Task<std::optional<ElementFacts>> SimulatedAccessibility::read(ElementHandle element) {
    bool answered = co_await answers(element.app);
    auto place = answered ? find(element) : std::nullopt;
    if (!place) co_return std::nullopt;
    if (!place->element) co_return facts(*place->window);
    // The whole window is laid out even for one element, because its row depends on the elements
    // before it.
    co_return facts(*place->window, *place->element, frames(*place->window)[place->element->id]);
}

Task<std::optional<ElementHandle>> SimulatedAccessibility::parent(ElementHandle element) {
    bool answered = co_await answers(element.app);
    auto place = answered ? find(element) : std::nullopt;
    if (!place || !place->element) co_return std::nullopt;
    // An element at the top level has parent 0 and so gets the window's handle; the window itself
    // has no parent here.
    co_return place->parent ? handle(*place->app, place->parent) : handle(*place->app, *place->window);
}

// ---- Acting

static void focusOn(SimulatedWindow& window, SimulatedElement& element) {
    // Focusing the element that already has the focus changes nothing: its selection stays and
    // onFocus does not run again.
    if (!element.takesFocus || element.id == window.focused) return;
    window.focused = element.id;
    element.isAllSelected = false;
    if (element.onFocus) element.onFocus();
}

// Copy the function first, because the press may remove the element.
static void pressOn(SimulatedWindow& window, SimulatedElement& element) {
    // A disabled element does not even take the focus.
    if (!element.enabled) return;
    focusOn(window, element);
    element.isAllSelected = false;
    // Switches before onPress runs, so the callback sees the new state. A check box without a
    // value counts as off and becomes "1".
    if (element.role == Role::checkBox) element.value = element.value == "1" ? "0" : "1";
    if (auto onPress = element.onPress) onPress();
}

Task<std::vector<Accessibility::Choice>> SimulatedAccessibility::choices(ElementHandle list) {
    std::vector<Choice> all;
    auto place = find(list);
    static const std::set<Role> lists{Role::popUpButton, Role::tabGroup};
    // Only the direct children of a pop-up button or tab group count as choices; anything else
    // gives an empty list.
    if (!place || !place->element || !lists.contains(place->element->role)) co_return all;
    for (const auto& one : place->element->children)
        all.push_back({one.title, handle(*place->app, one.id), one.selected});
    co_return all;
}

Task<bool> SimulatedAccessibility::press(ElementHandle element, std::stop_token stop) {
    // Checked only before the press. Once pressOn has run, its effect stands, and a later stop
    // request no longer makes this call throw.
    throwIfStopped(stop);
    auto place = find(element);
    if (!place || !place->element || !place->element->canBePressed) co_return false;
    pressOn(*place->window, *place->element);
    // The press is done, but the answer may be late.
    co_await answers(element.app);
    co_return true;
}

Task<bool> SimulatedAccessibility::focus(ElementHandle element, std::stop_token stop) {
    bool answered = co_await answers(element.app);
    // A stop requested during the wait must take effect before the focus moves.
    throwIfStopped(stop);
    auto place = answered ? find(element) : std::nullopt;
    if (!place || !place->element || !place->element->takesFocus) co_return false;
    focusOn(*place->window, *place->element);
    co_return true;
}

// Gives false if the role holds no text or number, or if the field refuses. In any writing mode
// other than refused and lands it gives true without changing the value, so true alone does not
// prove that the text arrived.
static bool write(SimulatedElement& field, const QString& text) {
    bool isField = ElementRoles::editable.contains(field.role) || ControlNumber::isHeldBy(field.role);
    if (!isField || field.writing == SimulatedElement::Writing::refused) return false;
    if (field.writing == SimulatedElement::Writing::lands) field.write(text);
    return true;
}

Task<bool> SimulatedAccessibility::setText(ElementHandle field, QString text, std::stop_token stop) {
    bool answered = co_await answers(field.app);
    throwIfStopped(stop);
    auto place = answered ? find(field) : std::nullopt;
    co_return (place && place->element && write(*place->element, text));
}

Task<bool> SimulatedAccessibility::insertText(ElementHandle field, QString text, std::stop_token stop) {
    bool answered = co_await answers(field.app);
    throwIfStopped(stop);
    auto place = answered ? find(field) : std::nullopt;
    if (!place || !place->element) co_return false;
    auto& element = *place->element;
    // With everything selected, the new text replaces the value: "abc" and "x" give "x". Otherwise
    // it goes to the end and gives "abcx". The caret mark that typing uses plays no part here.
    auto before = std::exchange(element.isAllSelected, false) ? QString() : element.value.value_or("");
    co_return write(element, before + text);
}

// ---- Keys and clicks

SimulatedWindow* SimulatedInput::reached(Target target) {
    if (target) {
        auto [app, window] = m_apps.findWindow(*target);
        // A window named as target gets input only if its app is in front or takes input from
        // behind. A null result means that the input reaches nothing.
        return app && (app->takesInputBehind || app == m_apps.inFront()) ? window : nullptr;
    }
    auto* app = m_apps.inFront();
    return app && !app->windows.empty() ? &app->window() : nullptr;
}

static SimulatedElement* withKeyboard(SimulatedWindow* window) {
    return window && window->focused ? withId(window->elements, window->focused).first : nullptr;
}

static void typeInto(SimulatedElement& element, const QString& text) {
    // An incrementor gets just the typed text, not its old value with the text added.
    if (element.role == Role::incrementor) return element.write(text);
    bool isDisplay = element.role == Role::staticText && element.alters;
    if (!ElementRoles::editable.contains(element.role) && !isDisplay) return;
    auto before = std::exchange(element.isAllSelected, false) ? QString() : element.value.value_or("");
    // The caret mark holds for one insertion: after Ctrl+Home in "abc", typing "x" gives "xabc",
    // and a following "y" gives "xabcy".
    element.write(std::exchange(element.isCaretAtStart, false) ? text + before : before + text);
}

bool SimulatedInput::press(QKeyCombination key, Target target) {
    keys.push_back(key);
    // Only keys without a target go to the menu; a key sent to a named window passes it by. The
    // menu already counts as closed when onMenuClosed runs, so the callback may open another.
    if (isMenuOpen && !target) {
        keysInMenu.push_back(key);
        isMenuOpen = key.key() != Qt::Key_Escape;
        if (!isMenuOpen && onMenuClosed) onMenuClosed();
        return true;
    }
    auto* window = reached(target);
    auto* element = withKeyboard(window);
    // The element's own onKey goes first, and if it returns true the standard handling below is
    // skipped. A key that reaches no element still counts as sent.
    if (!element || (element->onKey && element->onKey(key))) return true;
    bool isText = ElementRoles::editable.contains(element->role);
    if (key == (Qt::CTRL | Qt::Key_A)) {
        element->isAllSelected = true;
    } else if (key == (Qt::CTRL | Qt::Key_Home)) {
        element->isCaretAtStart = true;
    } else if (key == (Qt::CTRL | Qt::Key_V)) {
        typeInto(*element, m_clipboard.contents);
    } else if (isText && (key.key() == Qt::Key_Backspace || key.key() == Qt::Key_Delete)) {
        auto text = element->value.value_or("");
        text.chop(1);
        element->write(std::exchange(element->isAllSelected, false) ? QString() : text);
    } else if (element->role == Role::textArea && key.key() == Qt::Key_Return) {
        typeInto(*element, "\n");
    } else if (!isText && (key.key() == Qt::Key_Return || key.key() == Qt::Key_Space)) {
        pressOn(*window, *element);
    }
    return true;
}

Task<bool> SimulatedInput::type(QString text, Target target, std::stop_token stop) {
    throwIfStopped(stop);
    // Without a focused element the text is lost, yet the call still reports success, as press()
    // does for keys.
    if (auto* element = withKeyboard(reached(target))) typeInto(*element, text);
    co_return true;
}

// The innermost element at this point.
static SimulatedElement* elementAt(std::list<SimulatedElement>& elements, QPointF at,
                                   const std::map<int, QRectF>& where) {
    for (auto& element : elements) {
        // Children are tried before their parent, since a group's frame usually covers them. Among
        // overlapping siblings the first in the list wins.
        if (auto* inside = elementAt(element.children, at, where)) return inside;
        if (where.at(element.id).contains(at)) return &element;
    }
    return nullptr;
}

bool SimulatedInput::button(bool down, QPointF at, Target target) {
    // Refused before anything is recorded, so the pointer, the button state and the list of clicks
    // stay unchanged.
    if (target && !takesSentClicks) return false;
    pointerAt = at;
    isButtonDown = down;
    // Only the release counts as a click and presses an element, at the place where the button
    // comes up.
    if (down) return true;
    clicks.push_back(at);
    auto* window = reached(target);
    if (!window || !window->bounds.contains(at)) return true;
    // frames() also numbers new elements, so elementAt finds an entry for each one it looks up.
    if (auto* element = elementAt(window->elements, at, frames(*window))) pressOn(*window, *element);
    return true;
}

bool SimulatedInput::movePointer(QPointF to) {
    pointerAt = to;
    return true;
}

bool SimulatedInput::scroll(int lines, std::optional<QPointF> at, Target target) {
    if (target && !takesSentClicks) return false;
    // Without a point the pointer stays where it was. Scrolling is only recorded; no element
    // moves.
    if (at) pointerAt = *at;
    scrolled.push_back(lines);
    return true;
}

} // namespace orvane
