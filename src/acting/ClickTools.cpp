// Clicks a numbered element. What sends goes to propose_send; what deletes or pays goes to confirm_click.

#include "acting/AddressBar.h"
#include "acting/ClosedMenu.h"
#include "acting/ElementNumber.h"
#include "acting/LookAlikes.h"
#include "base/Text.h"
#include "platform/Clipboard.h"
#include "platform/Permissions.h"
#include "platform/Windows.h"
#include "screen/AttachControl.h"
#include "screen/BeforePress.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"
#include "screen/Surroundings.h"
#include "screen/WindowText.h"
#include "tools/TaskPlan.h"
#include "tools/With.h"

#include <algorithm>
#include <array>

namespace orvane {

using Element = ScreenSnapshot::Element;
using ScreenAgentTools::Services;

// ---- What may be clicked

static std::optional<QString> refusalForUnknown(const Element& element, const QString& name,
                                                const ScreenSnapshot& look) {
    // Without a page it may be a word processor, whose toolbars have fields too.
    bool isBrowser = look.looksLikeBrowser() && look.hasWebContent();
    bool isUnnamed = element.label().isEmpty();
    bool isOutsidePage = isUnnamed && isBrowser && !look.hasAncestor(element.index, Role::webArea);
    if (element.subrole == Subrole::windowButton || isOutsidePage)
        return "Not clicked: " + name + " is part of the window, not the page. Use the page's own controls.";
    auto value = element.value.value_or("").trimmed();
    bool saysNothing = value.isEmpty() || value == "0" || value == "1";
    if (saysNothing
        && ((isUnnamed && isBrowser) || ComposeReader::isUnnamedBesideWriting(element.index, look))) {
        return "Not clicked: " + name
               + " has no name, so what it does cannot be known — beside a message box it may send. Use a "
                 "control with a name; to send, use propose_send.";
    }
    return {};
}

// A text is clicked with the pointer, which hits whatever lies over it, even if that cannot be seen.
static const Element* harmAbove(const Element& text, const ScreenSnapshot& look) {
    if (ElementRoles::acts(text.role) || !text.frame) return nullptr;
    auto around = look.ancestors(text.index);
    auto inside = look.subtree(text.index);
    auto found = std::ranges::find_if(look.elements, [&](const Element& one) {
        bool isOwn = std::ranges::count(around, &one)
                     || (&one >= inside.data() && &one < inside.data() + inside.size());
        return ElementRoles::acts(one.role) && !isOwn && one.frame
               && one.frame->contains(text.frame->center()) && judge(one, look).acts();
    });
    return found == look.elements.end() ? nullptr : &*found;
}

// The link or button that a heading consists of. The heading is as wide as the page, and a click in its middle may miss.
static const Element* controlIn(const Element& heading, const ScreenSnapshot& look) {
    if (!ElementRoles::text.contains(heading.role)) return nullptr;
    auto inside = look.subtree(heading.index);
    auto found = std::ranges::find_if(inside, [&](const Element& one) {
        return ElementRoles::acts(one.role) && one.label() == heading.label();
    });
    return found == inside.end() ? nullptr : &*found;
}

// `number` is the model's number for the element.
static std::optional<QString> refusal(const Element& element, int number, const ScreenSnapshot& look,
                                      bool isConfirmed) {
    // A disabled control would take the press and silently do nothing.
    if (!element.enabled && ElementRoles::acts(element.role)) return "Not clicked: " + isGreyedOut(number);
    auto name = "[" + QString::number(number) + "]";
    if (element.isSecure())
        return "That is a password field. The person signs in themselves; Orvane does not touch it.";
    auto verdict = judge(element, look);
    if (verdict.effect == Effect::reveal)
        return "Not clicked: " + name
               + " shows a password. Orvane does not read passwords; the person does that.";
    if (auto reason = refusalForUnknown(element, name, look)) return reason;
    if (verdict.effect == Effect::trust) {
        return "Not clicked: " + name
               + " would install something or give others access. Only the person answers that: tell them "
                 "what is asked, or choose the button that says no.";
    }
    if (AttachControl::is(element)) {
        return "Not clicked: " + name
               + " attaches files. Call attach_file with the file's name as the person said it; it uses this "
                 "button and picks the file in the dialog.";
    }
    if (verdict.sends()) {
        QString kind = verdict.effect == Effect::call ? "call" : "message";
        return "Blocked: " + verdict.reason
               + ". Sending, posting and calling only happen through propose_send(element: "
               + QString::number(number) + ", kind: \"" + kind
               + "\"), which shows the person what will go and waits for their approval.";
    }
    if (verdict.isFinal() && !isConfirmed) {
        return "Blocked: " + verdict.reason + ". Use confirm_click(element: " + QString::number(number)
               + "); the person approves it first.";
    }
    return {};
}

// ---- What a click changed

// The control's label and value.
static QString reading(const ElementFacts& control) {
    if (control.isSecure()) return {};
    static const std::set<Role> switches{Role::checkBox, Role::radioButton, Role::menuItem};
    auto label = control.label(), value = control.value.value_or("").trimmed();
    if (switches.contains(control.role) && !value.isEmpty())
        value = value == "1" ? "(ticked)" : "(not ticked)";
    std::vector<QString> parts{label, value == label ? QString() : value};
    std::erase(parts, QString());
    return Text::joined(parts, " ");
}

static Task<QString> reading(UINode node) {
    auto now = co_await node.read();
    co_return now ? reading(*now) : QString();
}

// Ignores the order: the press moves the focus, and the focused element is read first.
static bool showsTheSame(const ScreenSnapshot& one, const ScreenSnapshot& other) {
    auto contents = [](const ScreenSnapshot& look) {
        std::multiset<std::tuple<Role, QString, QString>> all;
        for (const auto& one : look.elements) all.insert({one.role, one.label(), one.value.value_or("")});
        return all;
    };
    return contents(one) == contents(other);
}

// GTK 3 reports the rows of a list in their old order after it was sorted, so a click on a row may choose another one. File
// managers name what is chosen in their status line: "letter.pdf" | 20 kB.
static QString chosenInstead(const Element& row, const ScreenSnapshot& before, const ScreenSnapshot& look) {
    static const std::set<Role> entries{Role::row, Role::cell}, lists{Role::list, Role::table, Role::outline};
    static const QString marks = "\"'“”„‟«»‹›‘’「」『』";
    auto line = WindowText::status(look).value_or("");
    if (!entries.contains(row.role) || !row.frame || line.isEmpty()) return {};
    const Element* chosen = nullptr;
    for (const auto& one : look.elements) {
        auto at = one.label().isEmpty() ? -1 : line.indexOf(one.label());
        auto end = at + one.label().size();
        bool isNamed =
            at > 0 && end < line.size() && marks.contains(line[at - 1]) && marks.contains(line[end]);
        if (!isNamed || !entries.contains(one.role) || !one.frame) continue;
        auto middle = one.frame->center().y();
        if (middle > row.frame->top() && middle < row.frame->bottom()) return {};
        chosen = &one;
    }
    // A place in the side pane is in another list than the files.
    auto listOf = [](const Element& entry, const ScreenSnapshot& in) -> std::optional<UINode> {
        for (const auto* one : in.ancestors(entry.index))
            if (lists.contains(one->role)) return one->node;
        return {};
    };
    return chosen && listOf(*chosen, look) == listOf(row, before) ? chosen->label() : QString();
}

static bool isSwitch(const Element& control) {
    return control.role == Role::checkBox || control.role == Role::radioButton;
}

namespace {

// One press or click, and its effect.
class Click {
public:
    // The control's text before and after the press.
    struct Change {
        QString before, after;
    };

    Click(Services services, Element target, RequestScope scope)
        : m_services(services), m_target(std::move(target)), m_scope(std::move(scope)) {}

    // Presses the target and watches the effect. Returns why that failed, or nothing.
    Task<std::optional<QString>> perform(int number, SnapshotPointer look);

    const std::optional<Change>& change() const { return m_change; }
    // Neither the control nor its window shows any change.
    bool changedNothing() const { return !m_change && m_latest && showsTheSame(*m_latest, *m_start); }
    // A list opened, but none of its entries can be read.
    bool offersNothing() const;
    SnapshotPointer latest() const { return m_latest; }
    const QString& before() const { return m_before; }
    // Why the window can no longer be read.
    const QString& blindness() const { return m_blindness; }

private:
    Task<std::optional<QString>> pressAndWatch(QString name);
    Task<> watch(Duration limit);
    Task<> readClosedMenu();
    Task<bool> clickInstead();
    Task<bool> needsMenu();
    Task<bool> openMenu();
    Task<bool> click();
    Task<bool> pressInFront();
    Task<bool> clickInFront();
    bool showsSameWindow() const;
    bool isManaged(const ScreenSnapshot& look) const;
    const Element* redrawn() const;
    Task<std::optional<Change>> findChange();

    Services m_services;
    Element m_target;
    RequestScope m_scope;
    std::optional<QRectF> m_frame;
    QString m_before;
    SnapshotPointer m_start, m_latest;
    std::optional<Change> m_change;
    QString m_blindness;
    // The press opened a question, and the app cannot be read until somebody answers it.
    bool m_isWaiting = false;
    // The menu that holds the target; whether it must be open for the press; whether the press opened a menu.
    std::optional<ClosedMenu> m_menu;
    bool m_needsMenu = false, m_showsMenu = false;
};

Task<std::optional<QString>> Click::perform(int number, SnapshotPointer look) {
    auto name = "element " + QString::number(number);
    m_start = look;
    m_before = co_await reading(m_target.node);
    m_frame = m_target.frame;
    auto app = m_services.screen.targetApp(m_scope);
    m_scope->part<ScreenTask>().closedMenu.reset();
    if (m_target.role != Role::menuItem)
        m_scope->part<ScreenTask>().menuOf = Surroundings(m_target, *look).entry();
    auto menu = std::exchange(m_scope->part<ClosedMenu>(), ClosedMenu());
    if (menu.holds(m_target, look)) m_menu = menu;
    if (m_menu) m_needsMenu = co_await needsMenu();
    co_await m_services.screen.notePress(m_scope);
    if (!app || (!m_menu && !look->mayOpen(m_target))) co_return co_await pressAndWatch(name);
    // An open menu takes the person's next keys, so it closes once it is read; its entries can be pressed later. A pop-up
    // window, such as a toolbar's colours, only takes the pointer, so its app comes forward.
    bool staysBehind = !m_menu || m_target.role == Role::menuItem;
    FocusArbitrator::Borrow borrow{.app = *app, .reason = "click", .staysBehind = staysBehind};
    if (m_target.parent && look->element(*m_target.parent)->role == Role::menuBar)
        borrow.menu = m_target.node.handle();
    std::function<Task<std::optional<QString>>()> work = [this, name] { return pressAndWatch(name); };
    auto opener = m_target;
    try {
        auto problem = co_await m_services.screen.arbitrator.withTemporaryFocus<std::optional<QString>>(
            borrow, work, m_scope);
        if (m_showsMenu && m_latest)
            m_scope->part<ClosedMenu>() = m_menu.value_or(ClosedMenu(look)).with(opener, m_latest);
        co_return problem;
    } catch (const FocusError& busy) {
        co_return "Not clicked: " + name + " may open a menu or a window. " + busy.description
            + " Nothing was done; try again in a moment.";
    }
}

// A submenu only opens in an open menu, and some apps rebuild their menus each time.
Task<bool> Click::needsMenu() {
    auto now = co_await m_target.node.read();
    auto entries = co_await m_services.computer.accessibility.choices(m_target.node.handle());
    co_return !now || !entries.empty();
}

Task<bool> Click::openMenu() {
    auto found = co_await m_menu->reopen(m_target, m_services.screen, m_services.clock, m_scope);
    if (!found) co_return false;
    m_start = found->look;
    m_target = found->element;
    m_frame = m_target.frame;
    m_before = reading(m_target);
    co_return true;
}

Task<std::optional<QString>> Click::pressAndWatch(QString name) {
    bool isOpen = true, isPressed = false;
    if (m_needsMenu) isOpen = co_await openMenu();
    bool isDrawnOnly = !ElementRoles::actionable.contains(m_target.role)
                       && (ElementRoles::text.contains(m_target.role) || m_start->isLabelledBox(m_target));
    if (isOpen && !isDrawnOnly) isPressed = co_await m_target.node.press(m_scope.stop);
    if (!isPressed && m_menu && !m_needsMenu) isOpen = co_await openMenu();
    if (!isOpen) co_return "Not clicked: the menu of " + name + " does not open again. Call look_at_screen.";
    bool hasPlace = m_frame && !m_frame->isEmpty();
    if (isPressed) {
        co_await watch(700ms);
        // The app has only asked a question yet, so a second click is safe.
        std::function<Task<bool>()> work = [this] { return clickInstead(); };
        if (m_isWaiting) co_await m_services.screen.inFront("click", {}, work, m_scope);
        co_await readClosedMenu();
        co_return std::nullopt;
    }
    if (!hasPlace) co_return "E" + name.mid(1) + " cannot be clicked.";
    bool clicked = co_await click();
    // Some desktops do not let programs use the pointer.
    auto reason = m_services.computer.permissions.reason(SystemPermission::inputMonitoring);
    if (!clicked && !reason.isEmpty())
        co_return "Not clicked: " + name + " takes nothing but the pointer. " + reason;
    if (clicked) {
        co_await watch(700ms);
    } else {
        std::function<Task<bool>()> work = [=, this] {
            return isDrawnOnly ? clickInFront() : pressInFront();
        };
        clicked = co_await m_services.screen.inFront("click", m_frame->center(), work, m_scope);
    }
    if (!clicked) {
        co_return "Could not post background click safely to " + name
            + " (ambiguous window or active user input).";
    }
    co_return std::nullopt;
}

// GTK 3 answers nothing while a press runs the dialog that it opened. After a click, the same dialog can be read.
Task<bool> Click::clickInstead() {
    if (!m_services.screen.pointer.key(Qt::Key_Escape, m_scope)) co_return false;
    co_await m_services.clock.sleep(300ms, m_scope.stop);
    bool isThere = !m_menu;
    if (m_menu) isThere = co_await openMenu();
    if (isThere) isThere = co_await click();
    if (isThere) co_await watch(700ms);
    co_return isThere;
}

// The menu stayed closed, but its entries can be read and pressed all the same.
Task<> Click::readClosedMenu() {
    if (m_target.role != Role::menuItem || !changedNothing()) co_return;
    m_scope->part<ScreenTask>().closedMenu = m_target.node.handle();
    try {
        m_latest = co_await m_services.screen.look(m_scope);
    } catch (const ScreenFailure&) {
        // The previous look will do.
    }
}

// Clicks a tick box with contents in its title line, and a row that is half scrolled away where it is visible.
Task<bool> Click::click() {
    double title = m_frame ? m_frame->height() : 0;
    for (const auto& one : m_start->subtree(m_target.index).subspan(1)) {
        if (m_frame && one.frame && !one.frame->isEmpty())
            title = std::min(title, one.frame->top() - m_frame->top());
    }
    // In a plain switch, the contents begin at its top.
    constexpr double line = 18;
    bool isBox = isSwitch(m_target) && m_frame && title >= line && title < m_frame->height();
    auto shown = m_start->shownPart(m_target);
    std::optional<QPointF> place;
    if (isBox)
        place = {line / 2, line / 2};
    else if (m_frame && !shown.isEmpty() && shown != *m_frame)
        place = shown.center() - m_frame->topLeft();
    co_return co_await m_services.screen.click(m_target.node, m_scope, place);
}

// Spreadsheet cells take a press only in front.
Task<bool> Click::pressInFront() {
    bool isPressed = co_await m_target.node.press(m_scope.stop);
    if (!isPressed) co_return co_await clickInFront();
    co_await watch(700ms);
    co_return true;
}

Task<bool> Click::clickInFront() {
    bool isClicked = co_await click();
    if (isClicked) co_await watch(700ms);
    co_return isClicked;
}

bool Click::showsSameWindow() const {
    return m_latest
           && (m_latest->elements.front().node == m_start->elements.front().node
               || m_latest->windowTitle == m_start->windowTitle);
}

// The control that was redrawn in the target's place. Nothing if elements came or went: then it may be another control.
const Element* Click::redrawn() const {
    if (!showsSameWindow() || m_latest->elements.size() != m_start->elements.size()) return nullptr;
    const auto* control = m_latest->element(m_target.index);
    bool isIt = control && control->role == m_target.role && control->frame && m_frame
                && control->frame->intersects(*m_frame) && !m_start->index(control->node);
    return isIt ? control : nullptr;
}

bool Click::offersNothing() const {
    static const std::set<Role> entries{Role::menuItem, Role::row, Role::cell};
    auto list = showsSameWindow() && !m_change ? m_latest->index(m_target.node) : std::nullopt;
    return list && std::ranges::none_of(m_latest->elements, [&](const Element& one) {
               bool isIn = one.index > *list && one.index < m_latest->element(*list)->end;
               return !one.name().isEmpty() && (isIn || entries.contains(one.role))
                      && !m_start->index(one.node);
           });
}

Task<std::optional<Click::Change>> Click::findChange() {
    if (m_before.isEmpty()) co_return std::nullopt;
    auto now = co_await m_target.node.read();
    const auto* control = redrawn();
    if (control && (!now || reading(*now) == m_before)) now = *control;
    // Long lists reuse a row for another entry.
    bool isAnother = now && !ElementRoles::acts(m_target.role) && now->label() != m_target.label();
    auto after = now && !isAnother ? reading(*now) : QString();
    if (after.isEmpty() || after == m_before) co_return std::nullopt;
    co_return Change{m_before, after};
}

// The window manager knows windows, but no menus.
bool Click::isManaged(const ScreenSnapshot& look) const {
    return std::ranges::count(m_services.computer.windows.all(), look.windowTitle, &Window::title) > 0;
}

Task<> Click::watch(Duration limit) {
    auto start = m_services.clock.steady();
    // An app takes longer to draw its first menu. On a slow computer the time alone does not tell whether it had a chance to, so
    // the looks count too.
    bool mayOpen = m_start->mayOpen(m_target);
    // A page shows its new results a moment after the tick that asks for them.
    bool isInPage = m_start->hasAncestor(m_target.index, Role::webArea);
    auto longest = mayOpen ? limit + 800ms : limit;
    int looks = 0, fewest = mayOpen ? 10 : 1;
    auto goesOn = [&] {
        auto passed = m_services.clock.steady() - start;
        bool isSoon = passed < longest || looks < fewest;
        return passed < limit || (isSoon && m_latest && (m_showsMenu || showsTheSame(*m_latest, *m_start)));
    };
    do {
        ++looks;
        auto previous = m_latest;
        try {
            m_latest = co_await m_services.screen.look(m_scope);
            m_isWaiting = false;
        } catch (const ScreenFailure& failure) {
            m_latest.reset();
            m_blindness = failure.description;
            m_isWaiting = failure.kind == ScreenFailure::Kind::awaitsAnswer;
        }
        m_change = co_await findChange();
        // A new window is still being drawn at first.
        bool isNew = m_latest && m_latest->windowTitle != m_start->windowTitle;
        bool isDrawn = isNew && previous && showsTheSame(*m_latest, *previous);
        // An app reports a menu's entries a moment after it shows them, and a slow app a part of them first.
        bool isMenuOpen = m_services.computer.input.menuHasKeyboard();
        bool showsMore = isNew ? isDrawn && !isManaged(*m_latest)
                               : m_latest && m_latest->elements.size() > m_start->elements.size();
        m_showsMenu = isMenuOpen && showsMore;
        bool isMenuWhole = m_showsMenu && previous && showsTheSame(*m_latest, *previous);
        if (isMenuWhole || isDrawn || (m_change && !isMenuOpen && !isInPage)) co_return;
        co_await m_services.clock.sleep(70ms, m_scope.stop);
    } while (goesOn());
}

} // namespace

// ---- The two tools

// The approved element in the current look; nothing if it changed. A redrawn list may have the same button in each row.
static std::optional<Element> approvedIn(SnapshotPointer look, const Element& shown,
                                         const JsonObject& arguments, Duration now) {
    auto subject = arguments.text("subject");
    auto passed = now - std::chrono::milliseconds(arguments["seen_at"].intValue().value_or(0));
    bool isSameWindow =
        look->appName == arguments.text("app") && look->windowTitle == arguments.text("window");
    std::vector<const Element*> same;
    for (const auto& one : look->elements) {
        bool isSame = isSameWindow && one.role == shown.role && one.label() == arguments.text("label")
                      && look->siteOf(one.index) == arguments.text("site")
                      && Surroundings::isSameSubject(subject, Surroundings(one, *look).whole(), passed);
        if (isSame) same.push_back(&one);
    }
    // Of several alike, only the original will do.
    if (same.size() > 1) std::erase_if(same, [&](const Element* one) { return one->node != shown.node; });
    return same.size() == 1 ? std::optional(*same.front()) : std::nullopt;
}

// Waits a moment, because an app that redraws reports its texts late.
static Task<std::optional<Element>> approvedElement(Element shown, JsonObject arguments, Services services,
                                                    RequestScope scope) {
    constexpr Duration longest = 1500ms;
    auto start = services.clock.steady();
    while (true) {
        auto look = co_await services.screen.look(scope);
        auto found = approvedIn(look, shown, arguments, services.clock.steady());
        if (found || services.clock.steady() - start >= longest) co_return found;
        co_await services.clock.sleep(100ms, scope.stop);
    }
}

static Task<ToolResult> performClick(Services services, JsonObject arguments, bool isConfirmed,
                                     RequestScope scope) {
    auto given = elementNumber(arguments);
    if (!given) co_return ToolResult::failed("element is required.");
    int number = *given;
    auto look = scope->part<ScreenTask>().shown;
    const auto* shown = scope->part<ScreenTask>().element(number);
    if (!shown) co_return co_await noElement(number, services, scope);
    auto target = *shown;
    // While its menu is closed, only the look tells what an entry is.
    bool isInMenu = scope->part<ClosedMenu>().holds(target, look);
    if (isConfirmed) co_await services.screen.activateTarget(scope);
    if (isConfirmed && !isInMenu) {
        std::optional<Element> approved;
        try {
            approved = co_await approvedElement(target, arguments, services, scope);
        } catch (const ScreenFailure& failure) {
            co_return ToolResult::failed("Not clicked: " + failure.description);
        }
        if (!approved) {
            co_return ToolResult::failed("Not clicked: the window changed after the person approved it, and "
                                         + ScreenSnapshot::quoted(target.label())
                                         + " is no longer what they saw. Call look_at_screen again.");
        }
        look = scope->part<ScreenTask>().last;
        target = *approved;
    }
    if (auto seen = arguments["clipboard"].stringValue(); isConfirmed && seen) {
        auto clipboard = co_await services.computer.clipboard.text();
        if (clipboard != *seen) {
            co_return ToolResult::failed(
                "Not clicked: the clipboard holds something else than what the person approved.");
        }
    }

    if (const auto* control = controlIn(target, *look)) target = *control;

    // Runs a second time if the person picks another entry, which is checked like any other.
    for (bool isPicked = false;; isPicked = true) {
        std::optional<ElementFacts> now = target;
        if (!isInMenu) now = co_await target.node.read();
        if (!now) {
            co_return ToolResult::failed("Element " + QString::number(number)
                                         + " is gone from the window. Call look_at_screen again.");
        }
        target.update(*now);
        auto reason = refusal(target, number, *look, isConfirmed);
        if (const auto* above = reason ? nullptr : harmAbove(target, *look)) {
            reason = "Not clicked: " + ScreenSnapshot::quoted(above->label()) + " lies over it. Click ["
                     + QString::number(above->index) + "] if that is meant.";
        }
        if (!reason && FileDialog::isEntry(target, *look))
            reason = "Not clicked: folders are not browsed here. Fill the name with the file's whole path.";
        if (!reason) reason = AddressBar::refusalForClick(target, *look, services, scope);
        if (!reason && !isConfirmed && !BeforePress::question(target, *look, scope).isEmpty()) {
            reason = "Blocked: the person approves " + ScreenSnapshot::quoted(target.label())
                     + " first. Use confirm_click(element: " + QString::number(number) + ").";
        }
        if (auto doubt = reason || isConfirmed ? std::nullopt : BeforePress::doubt(target, *look, scope))
            reason = "Not clicked: " + *doubt;
        if (reason) co_return ToolResult::failed(*reason);
        if (isPicked || isConfirmed) break;
        auto picked = co_await LookAlikes::inList(target, look, services, scope);
        if (picked.refusal) co_return ToolResult::failed(*picked.refusal);
        if (picked.element.index == target.index) break;
        target = picked.element;
    }

    auto list = co_await services.writer.lists.describe(target);
    if (list) {
        co_return ToolResult::failed("Not clicked: [" + QString::number(number) + "] is a list, " + *list
                                     + ".\nChoose with fill(element: " + QString::number(number)
                                     + ", text: …).");
    }
    if (target.role == Role::slider) {
        co_return ToolResult::failed("Not clicked: [" + QString::number(number)
                                     + "] is a slider, which reads "
                                     + ScreenSnapshot::quoted(target.value.value_or(""))
                                     + ". A click would set it to its middle.\nSet it with fill(element: "
                                     + QString::number(number) + ", text: …).");
    }
    if (!isConfirmed) co_await services.screen.activateTarget(scope);
    Click click(services, target, scope);
    auto problem = co_await click.perform(number, look);
    if (problem) co_return ToolResult::failed(*problem);
    bool isOfBrowser = look->hasWebContent() && look->siteOf(target.index).isEmpty();
    if (isOfBrowser && target.role == Role::tab) scope->part<ScreenTask>().hasChangedTab = true;
    if (target.role == Role::popUpButton && click.offersNothing()) {
        co_return ToolResult::failed(
            "Not chosen: [" + QString::number(number)
            + "] is a list whose app does not tell what it offers. Tell the person, who "
              "chooses there.");
    }
    auto other = click.latest() ? chosenInstead(target, *look, *click.latest()) : QString();
    if (!other.isEmpty()) {
        co_return ToolResult::failed(
            "Not chosen: " + ScreenSnapshot::quoted(target.label()) + ". The click chose "
            + ScreenSnapshot::quoted(other) + ", because " + look->appName
            + " still tells its rows in the order from before they were sorted. "
              "Reload the list first (Reload or Refresh in the View menu), then click again.\n"
            + WindowText::render(click.latest(), scope));
    }
    auto result = ToolResult::ok("Clicked [" + QString::number(number) + "] "
                                 + ScreenSnapshot::quoted(target.name(), 60) + ".");
    if (const auto& change = click.change()) {
        result.output += "\nThe control now reads " + ScreenSnapshot::quoted(change->after) + " (it read "
                         + ScreenSnapshot::quoted(change->before) + ").";
    }
    if (target.identifier == "sorts-unseen") {
        result.output += "\nIf that sorted the list, " + look->appName
                         + " still tells its rows in their old order. Reload it (Reload or Refresh in the "
                           "View menu) before you choose a row.";
    }
    if (isSwitch(target) && click.changedNothing() && !click.before().isEmpty())
        result.output += "\nThe control still reads " + ScreenSnapshot::quoted(click.before()) + ".";
    if (ElementRoles::text.contains(target.role) && click.changedNothing())
        result.output += "\nNothing in the window changed.";
    // A radio button may have been chosen before. Any other unchanged switch has done nothing.
    if (isSwitch(target) && target.role != Role::radioButton && click.changedNothing())
        result.deeds = {Deed::looking};
    if (isConfirmed) {
        auto kind = arguments.text("destructive_kind");
        bool pays = kind == "payment", posts = kind == "post";
        result.deeds = {Deed::act, pays ? Deed::payment : posts ? Deed::act : Deed::deletion};
        PersonsText::noteAgreed(click.latest() ? *click.latest() : *look, scope);
    }
    result.output += "\n" + (click.latest() ? WindowText::render(click.latest(), scope) : click.blindness());
    co_return result;
}

// The call that the person must approve, for a click that would send, delete or pay.
static Task<std::optional<ToolCall>> approvedInstead(JsonObject arguments, RequestScope scope) {
    auto number = elementNumber(arguments);
    const auto& task = scope->part<ScreenTask>();
    const auto* element = number ? task.element(*number) : nullptr;
    if (!element) co_return std::nullopt;
    JsonObject instead{{"element", *number}};
    auto verdict = judge(*element, *task.shown);
    if (verdict.sends()) {
        if (verdict.effect == Effect::call) instead.set("kind", "call");
        co_return ToolCall{"propose_send", instead};
    }
    if (verdict.isFinal() || !BeforePress::question(*element, *task.shown, scope).isEmpty())
        co_return ToolCall{"confirm_click", instead};
    co_return std::nullopt;
}

// " (2 / 3)" if several such controls have the same text beside them; else nothing.
static QString placeAmongLookAlikes(const Element& control, const QString& subject,
                                    const ScreenSnapshot& look) {
    int all = 0, own = 0;
    for (const auto& one : look.elements) {
        bool isAlike = one.role == control.role && one.label() == control.label()
                       && Surroundings(one, look).subject() == subject;
        all += isAlike;
        if (one.index == control.index) own = all;
    }
    return all > 1 ? " (" + QString::number(own) + " / " + QString::number(all) + ")" : QString();
}

// The person reads what stands there now. Some apps also report a button before the text beside it.
static Task<SnapshotPointer> latestLook(Element target, SnapshotPointer look, Services services,
                                        RequestScope scope) {
    try {
        auto now = co_await services.screen.look(scope);
        co_return now->index(target.node) ? now : look;
    } catch (const ScreenFailure&) {
        co_return look;
    }
}

static Task<Tool::Preparation> prepareConfirmedClick(Services services, JsonObject arguments,
                                                     RequestScope scope) {
    auto number = elementNumber(arguments);
    if (!number) co_return Tool::Preparation::refused("element is required.");
    auto look = scope->part<ScreenTask>().shown;
    const auto* element = scope->part<ScreenTask>().element(*number);
    std::optional<ElementFacts> now;
    if (element && scope->part<ClosedMenu>().holds(*element, look)) {
        now = *element;
    } else if (element) {
        now = co_await element->node.read();
    }
    if (!now) co_return Tool::Preparation::refused(noElement(*number));
    auto target = *element;
    target.update(*now);
    if (auto reason = refusal(target, *number, *look, true)) co_return Tool::Preparation::refused(*reason);
    look = co_await latestLook(target, look, services, scope);
    if (auto index = look->index(target.node)) target = *look->element(*index);
    auto site = look->siteOf(target.index);
    std::vector<QString> places{site, look->appName, look->windowTitle};
    std::erase(places, QString());
    auto label = now->label(), subject = Surroundings(target, *look).subject();
    auto summary = label + " — " + Text::joined(places, " — ");
    // What a page says is not what Orvane says.
    if (!subject.isEmpty()) {
        summary += "\n" + (site.isEmpty() ? subject : "“" + subject + "”")
                   + placeAmongLookAlikes(target, subject, *look);
    }
    if (auto text = BeforePress::question(target, *look, scope); !text.isEmpty()) summary += "\n" + text;
    const auto& task = scope->part<ScreenTask>();
    for (const auto& chosen : {task.menuOf, site.isEmpty() ? task.status : QString()})
        if (target.role == Role::menuItem && !chosen.isEmpty()) summary += "\n" + chosen;
    arguments.set("summary", summary);
    arguments.set("subject", Surroundings(target, *look).whole());
    arguments.set("seen_at", qint64(1000 * seconds(services.clock.steady())));
    arguments.set("app", look->appName);
    arguments.set("window", look->windowTitle);
    arguments.set("site", site);
    arguments.set("label", label);
    auto does = judge(target, *look).effect;
    // "Paste Selection" takes what is marked in any app.
    static const Phrases selection{"selection", "vùng chọn"};
    if (does == Effect::paste && selection.isIn(label)) {
        auto unseen = L10n::text(L10n::Key::cannotSee, scope->part<TaskPlan>().language);
        arguments.set("summary", summary + "\n" + unseen);
    } else if (does == Effect::paste) {
        auto clipboard = co_await services.computer.clipboard.text();
        arguments.set("clipboard", clipboard);
        arguments.set("summary", summary + "\n\n" + clipboard);
    }
    arguments.set("destructive_kind", does == Effect::pay                              ? "payment"
                                      : does == Effect::share || does == Effect::paste ? "post"
                                                                                       : "delete");
    co_return Tool::Preparation::ready(arguments);
}

Tool ScreenAgentTools::click(Services services) {
    return {.name = "click",
            .description =
                "Clicks the element with this number from look_at_screen. Cannot send, post or call: use "
                "propose_send for that.",
            .parameters = {{"element", JsonSchema::integer("Element number from look_at_screen")}},
            .reroute = approvedInstead,
            .run =
                [services](JsonObject arguments, RequestScope scope) {
                    return performClick(services, std::move(arguments), false, std::move(scope));
                },
            .nature = {.alwaysShown = true, .taints = true, .title = L10n::Key::stepClick}};
}

const std::set<QString>& ScreenAgentTools::previewChannels() {
    static const std::set<QString> channels{"thumbs-up gesture", "preview button (camera unavailable)",
                                            "preview hold-to-confirm"};
    return channels;
}

Tool ScreenAgentTools::confirmClick(Services services) {
    return {
        .name = "confirm_click",
        .description =
            "Clicks a control that deletes, discards, pays or commits something (Delete, Xoá, Thanh toán, "
            "Pay now) — only after the person approves it on the preview. A click on such a control comes "
            "here by itself.",
        .parameters = {{"element", JsonSchema::integer("Element number from look_at_screen")}},
        .tier = SecurityTier::dangerous,
        .prepare = with(services, prepareConfirmedClick),
        .preparedKeys = {"summary", "app", "window", "site", "label", "subject", "seen_at", "clipboard",
                         "destructive_kind"},
        .approvalChannels = previewChannels(),
        .run =
            [services](JsonObject arguments, RequestScope scope) {
                return performClick(services, std::move(arguments), true, std::move(scope));
            },
        .nature = {.alwaysShown = true, .title = L10n::Key::stepConfirmDelete, .hasPreview = true}};
}

} // namespace orvane
