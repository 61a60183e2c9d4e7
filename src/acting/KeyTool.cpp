// Presses one key in the window. Return in a message becomes a send that the person approves.

#include "acting/AddressBar.h"
#include "acting/ClosedMenu.h"
#include "base/Text.h"
#include "foundation/PathCanonicalizer.h"
#include "platform/Permissions.h"
#include "screen/BeforePress.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"
#include "screen/WindowText.h"
#include "tools/With.h"

#include <QFileInfo>

#include <algorithm>

namespace orvane {

using ScreenAgentTools::Services;
using Element = ScreenSnapshot::Element;

static const std::map<QString, QKeyCombination>& keys() {
    static const std::map<QString, QKeyCombination> keys{
        {"return", Qt::Key_Return},
        {"enter", Qt::Key_Return},
        {"tab", Qt::Key_Tab},
        {"escape", Qt::Key_Escape},
        {"space", Qt::Key_Space},
        {"backspace", Qt::Key_Backspace},
        {"up", Qt::Key_Up},
        {"down", Qt::Key_Down},
        {"left", Qt::Key_Left},
        {"right", Qt::Key_Right},
        {"page_down", Qt::Key_PageDown},
        {"page_up", Qt::Key_PageUp},
        {"ctrl+return", Qt::CTRL | Qt::Key_Return},
        {"ctrl+enter", Qt::CTRL | Qt::Key_Return},
    };
    return keys;
}

static bool submits(const QString& key) { return key.endsWith("return") || key.endsWith("enter"); }
static bool isEditable(const Element& element) { return ElementRoles::editable.contains(element.role); }

// A page claims the keyboard even while the browser's address bar has it.
static const Element* focusedIn(const ScreenSnapshot& look) {
    const Element* last = nullptr;
    for (const auto& one : look.elements) {
        if (one.focused && (!last || one.role != Role::webArea)) last = &one;
    }
    return last;
}

// The next key goes to the field that was just written, even if that was done without the keyboard.
static const Element* placeOfKey(const ScreenSnapshot& look, const RequestScope& scope) {
    const auto& task = scope->part<ScreenTask>();
    auto index = task.written ? look.index(*task.written) : std::nullopt;
    if (index) return look.element(*index);
    auto sheet = std::ranges::find(look.elements, Role::table, &Element::role);
    return task.writesCell && sheet != look.elements.end() ? &*sheet : focusedIn(look);
}

// ---- What a key would do

// Lists and sliders change at once, and that may have an effect. In a field of a page, the browser offers what the person has
// written on other pages.
static bool changesAtOnce(const Element& control, const QString& key, const ScreenSnapshot& look) {
    static const std::set<Role> controls{Role::popUpButton, Role::slider};
    static const std::set<QString> moves{"up", "down", "left", "right", "page_up", "page_down"};
    bool isOffered = isEditable(control) && control.role != Role::textArea && (key == "up" || key == "down")
                     && !look.siteOf(control.index).isEmpty();
    return isOffered || (controls.contains(control.role) && moves.contains(key));
}

static Verdict verdictOn(const QString& key, const Element* focused, const ScreenSnapshot& look,
                         const RequestScope& scope) {
    // In a one-line field of a dialog, Return presses the default button, which is judged too.
    bool isInDialog = focused && focused->role != Role::textArea && !look.hasWebContent()
                      && look.elements.front().subrole == Subrole::dialog;
    bool wasWritten = focused && !isInDialog && scope->part<ScreenTask>().typedInto(focused->node);
    return judgeKey(key, focused, look, wasWritten);
}

// A to-do list may have a field and no button, and only Return adds what Orvane wrote there. The person approves this text, with
// its place. Empty for what another control sends, and for messages to somebody.
static QString handedIn(const QString& key, const ScreenSnapshot& look, const RequestScope& scope) {
    const auto* field = placeOfKey(look, scope);
    const auto& task = scope->part<ScreenTask>();
    if (!field || field->role != Role::textField || !submits(key) || key.contains('+')
        || !task.typedInto(field->node) || ComposeReader::conversationName(field->index, look)
        || !verdictOn(key, field, look, scope).sends())
        return {};
    auto around = look.ancestors(field->index);
    auto form = std::ranges::find_if(around, [](const Element* one) {
        return one->subrole == Subrole::form || one->role == Role::webArea;
    });
    bool hasControl =
        std::ranges::any_of(look.subtree(form == around.end() ? 0 : (*form)->index), [&](const Element& one) {
            return one.role == Role::button && !isTool(one, look)
                   && (one.isDefault || judge(one, look).sends() || ComposeReader::handsIn(one, look)
                       || ComposeReader::isUnnamedBesideWriting(one.index, look));
        });
    auto draft = ComposeReader::draft(field->index, look, SendKind::post, task);
    if (hasControl || draft.body.isEmpty() || !draft.unread.empty()) return {};
    // A site may have several lists, or the chat of somebody whom its field does not name.
    if (auto title = ComposeReader::heading(field->index, look)) draft.recipients.push_back(*title);
    return Text::joined(draft.recipients, " — ") + "\n" + draft.body;
}

// `approved` is what the person agreed to hand in.
static std::optional<QString> refusal(const Services& services, const QString& key,
                                      const ScreenSnapshot& look, const QString& approved,
                                      const RequestScope& scope) {
    const auto* focused = placeOfKey(look, scope);
    // The arrow up may have brought back any earlier command.
    if (focused && focused->subrole == Subrole::terminal && submits(key))
        return "Blocked: " + key + " in a terminal runs the command that stands there. The person runs it.";
    // File managers start a program whose path stands in their field.
    auto text = focused && isEditable(*focused) ? focused->value.value_or("").trimmed() : QString();
    QFileInfo written(text.startsWith('~') ? PathCanonicalizer::canonical(text) : text);
    if (submits(key) && written.isAbsolute() && written.isFile() && written.isExecutable())
        return "Blocked: " + key + " could start the program " + written.filePath()
               + ". The person starts it.";
    // So they do with a program in the list that they show.
    for (const auto& one : look.elements) {
        QFileInfo entry(one.value.value_or("") + "/" + (focused ? focused->label() : QString()));
        if (submits(key) && isEditable(one) && one.value.value_or("").startsWith('/') && entry.isFile()
            && entry.isExecutable())
            return "Blocked: " + key + " would start the program " + entry.fileName()
                   + ". The person starts it.";
    }
    // Return in the address bar opens its text, and presses nothing on the page.
    if (focused && submits(key) && AddressBar::is(*focused, look))
        return AddressBar::refusal(focused->value.value_or(""), services, scope);
    bool presses = focused && (submits(key) || key == "space");
    if (presses) {
        if (auto reason = AddressBar::refusalForClick(*focused, look, services, scope)) return reason;
    }
    bool isApproved = !approved.isEmpty() && handedIn(key, look, scope) == approved;
    auto verdict = isApproved ? Verdict() : verdictOn(key, focused, look, scope);
    if (verdict.sends()) {
        return "Blocked: " + verdict.reason
               + ". To send, call look_at_screen, find the send button and use propose_send with its number.";
    }
    if (verdict.isFinal())
        return "Blocked: " + verdict.reason + ". Click it instead; the person approves it first.";
    if (verdict.acts())
        return "Blocked: " + verdict.reason + ". Only the person does that; tell them what is asked.";
    if (presses && !BeforePress::question(*focused, look, scope).isEmpty())
        return "Blocked: the person approves that first. Click it instead.";
    if (auto doubt = presses ? BeforePress::doubt(*focused, look, scope) : std::nullopt)
        return "Not pressed: " + *doubt;
    if (focused && changesAtOnce(*focused, key, look)) {
        return "Blocked: " + key + " would change [" + QString::number(focused->index) + "] "
               + ScreenSnapshot::clip(focused->label(), 80)
               + " at once. Choose what it shows with fill; to scroll, use scroll.";
    }
    if (key == "backspace" && focused && Text::isLongerThan(focused->selectedText, 1)) {
        return "Blocked: backspace would delete all that is marked. Fill the field with its whole new text.";
    }
    if (key == "backspace" && (!focused || !isEditable(*focused))) {
        return "Blocked: backspace outside a text field may delete what is selected. To delete, click the "
               "Delete button; the person approves it first.";
    }
    if (focused && (submits(key) || key == "space") && FileDialog::isEntry(*focused, look))
        return "Blocked: folders are not browsed here. Fill the name with the file's whole path.";
    return {};
}

// ---- The tool

static Task<bool> press(Services services, QKeyCombination key, RequestScope scope) {
    auto written = scope->part<ScreenTask>().written;
    std::optional<ElementFacts> field;
    if (written) field = co_await written->read();
    if (field && !field->focused) {
        bool isFocused = co_await written->focus(scope.stop);
        // GTK 4 does not focus a field on request.
        if (!isFocused) isFocused = co_await services.screen.click(*written, scope);
        if (!isFocused) co_return false;
        co_await services.clock.sleep(50ms, scope.stop);
    }
    bool isPressed = services.screen.pointer.key(key, scope);
    if (isPressed) {
        scope->part<ScreenTask>().written.reset();
        scope->part<ScreenTask>().writesCell = false;
    }
    co_return isPressed;
}

// For an app that tells only in front what has the keyboard. `reason` says why the key was not pressed.
static Task<bool> judgeAndPress(Services services, QString name, QString approved,
                                std::shared_ptr<std::optional<QString>> reason, RequestScope scope) {
    co_await services.clock.sleep(150ms, scope.stop);
    auto look = co_await services.screen.look(scope);
    *reason = refusal(services, name, *look, approved, scope);
    if (*reason) co_return false;
    co_return co_await press(services, keys().at(name), scope);
}

// Whether the model still sees a menu that was closed once it was read. Then it no longer does.
static bool leavesClosedMenu(const RequestScope& scope) {
    auto& task = scope->part<ScreenTask>();
    bool wasShown = task.closedMenu || scope->part<ClosedMenu>().isShownIn(task.shown);
    task.closedMenu.reset();
    scope->part<ClosedMenu>() = {};
    return wasShown;
}

static Task<ToolResult> performKey(Services services, JsonObject arguments, RequestScope scope) {
    auto given = arguments["key"].stringValue();
    if (!given) co_return ToolResult::failed("key is required.");
    auto name = given->toLower(), approved = arguments.text("summary");
    auto key = keys().find(name);
    if (key == keys().end()) co_return ToolResult::failed("Unsupported key " + name + ".");

    // The key would reach the window, and some windows close at once.
    if (name == "escape" && leavesClosedMenu(scope)) {
        co_return co_await WindowText::after(ToolResult::ok("The menu is closed."), services.screen,
                                             services.clock, scope);
    }
    co_await services.screen.activateTarget(scope);
    // An open file dialog gets the keys, whatever the window behind it shows. A page can open one with any button.
    auto app = services.screen.targetApp(scope);
    if (app) {
        FileDialog::Services with{services.computer, services.clock, services.screen,
                                  services.writer.inserter};
        FileDialog dialog(with, *app, scope);
        bool isOpen = co_await dialog.asksForFile();
        if (isOpen && name == "escape") {
            co_await dialog.close();
            co_return co_await WindowText::after(ToolResult::ok("Pressed escape."), services.screen,
                                                 services.clock, scope);
        }
        if (isOpen) {
            co_return ToolResult::failed("Blocked: a file dialog is open, and " + name
                                         + " could give a file away. Press escape; attach_file picks the "
                                           "files that the person names.");
        }
    }
    // A page in the background that nobody has touched yet silently ignores keys.
    bool isHeard = true;
    auto blocked = std::make_shared<std::optional<QString>>();
    try {
        auto look = co_await services.screen.look(scope);
        *blocked = refusal(services, name, *look, approved, scope);
        bool tellsPlace = placeOfKey(*look, scope) || !services.screen.pointer.backgroundApp(scope);
        if (*blocked && tellsPlace) co_return ToolResult::failed(**blocked);
        isHeard = tellsPlace || !(*blocked || look->hasWebContent());
    } catch (const ScreenFailure& failure) {
        // Escape may close the question that keeps the window from being read.
        if (name != "escape" || failure.kind != ScreenFailure::Kind::awaitsAnswer)
            co_return ToolResult::failed(failure.description);
    }
    bool pressed = false;
    if (isHeard) pressed = co_await press(services, key->second, scope);
    auto reason = services.computer.permissions.reason(SystemPermission::inputMonitoring);
    if (!pressed && reason.isEmpty()) {
        std::function<Task<bool>()> work = [=] { return press(services, key->second, scope); };
        if (blocked->has_value())
            work = [=] { return judgeAndPress(services, name, approved, blocked, scope); };
        blocked->reset();
        pressed = co_await services.screen.inFront("press a key", {}, work, scope);
    }
    if (*blocked) co_return ToolResult::failed(**blocked);
    if (!pressed) {
        if (!reason.isEmpty()) co_return ToolResult::failed("Not pressed: " + name + ". " + reason);
        co_return ToolResult::failed("Not pressed: " + name
                                     + " did not go out, because the person is using the screen. Nothing was "
                                       "done; try again in a moment.");
    }
    co_return co_await WindowText::after(ToolResult::ok("Pressed " + name + "."), services.screen,
                                         services.clock, scope);
}

static Task<Tool::Preparation> prepareKey(Services services, JsonObject arguments, RequestScope scope) {
    auto key = arguments.text("key").toLower();
    if (!submits(key)) co_return Tool::Preparation::ready(arguments);
    try {
        auto look = co_await services.screen.look(scope);
        auto text = handedIn(key, *look, scope);
        if (!text.isEmpty()) arguments.set("summary", text);
    } catch (const ScreenFailure&) {
        // The press says what is wrong.
    }
    co_return Tool::Preparation::ready(arguments);
}

// Proposes the message's Send button, if it has one.
static Task<std::optional<ToolCall>> sendInstead(Services services, QString key, RequestScope scope) {
    if (!submits(key.toLower())) co_return std::nullopt;
    SnapshotPointer look;
    try {
        look = co_await services.screen.look(scope);
    } catch (const ScreenFailure&) {
        co_return std::nullopt;
    }
    std::optional<int> field;
    auto focused = scope->part<ScreenTask>().written;
    if (!focused || !look->index(*focused)) focused = co_await services.screen.focusedElement(scope);
    if (focused) field = look->index(*focused);
    if (!field) {
        for (const auto& one : look->elements) {
            if (one.focused && isEditable(one)) field = one.index;
        }
    }
    auto area = field ? ComposeReader::area(*field, *look) : std::nullopt;
    if (!area || !area->send) co_return std::nullopt;
    // The number belongs to this look.
    scope->part<ScreenTask>().shown = look;
    scope->part<ScreenTask>().numbers.reset();
    co_return ToolCall{"propose_send", {{"element", *area->send}}};
}

Tool ScreenAgentTools::pressKey(Services services) {
    std::vector<QString> names;
    for (const auto& [name, key] : keys()) names.push_back(name);
    return {.name = "press_key",
            .description =
                "Presses a key in the window: return, tab, escape, space, backspace, up, down, left, "
                "right, page_down, page_up. Return is refused where it would send.",
            .parameters = {{"key", JsonSchema::choice(names, "Key name")}},
            .mustAsk = [](const JsonObject& arguments,
                          const RequestScope&) { return !arguments.text("summary").isEmpty(); },
            .prepare = with(services, prepareKey),
            .preparedKeys = {"summary"},
            .reroute =
                [services](JsonObject arguments, RequestScope scope) {
                    auto key = arguments.text("key");
                    return sendInstead(services, key, std::move(scope));
                },
            .run = with(services, performKey),
            .nature = {.alwaysShown = true, .taints = true, .title = L10n::Key::stepKey}};
}

} // namespace orvane
