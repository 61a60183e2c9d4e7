// Looking at the window, reading its text, and scrolling it.

#include "acting/ElementNumber.h"
#include "acting/ScreenAgentTools.h"
#include "platform/ControlNumber.h"
#include "platform/Windows.h"
#include "screen/WindowText.h"
#include "tools/StepTexts.h"

namespace orvane {

using ScreenAgentTools::Services;

// The traits that looking, reading and scrolling share. It returns by value, so each tool changes
// its own copy.
static ToolNature looksAtScreen() {
    return {.alwaysShown = true,
            .changesSomething = false,
            .isAction = false,
            .readsForAnswer = true,
            .taints = true,
            .title = L10n::Key::stepLook};
}

static std::optional<QString> lookedAt(const ToolCall&, const ToolResult& result, AppLanguage) {
    return StepTexts::lookedAt(result.output);
}

// ---- look_at_screen

static Task<ToolResult> performLook(Services services, RequestScope scope) {
    services.screen.leaveClosedApp(scope);
    try {
        auto look = co_await services.screen.look(scope, ScreenSession::WebContent::awaited);
        auto text = WindowText::render(look, scope);
        // The hint is added only to a text that starts with "SCREEN"; other renderings go out as
        // they are.
        if (text.startsWith("SCREEN") && look->isMostlySilent()) {
            text +=
                "\n(A large part of the window tells nothing of what it shows. If it has files as icons, the "
                "list view in the View menu tells them. If a page is still loading, look again in a "
                "moment. look_closely reads it from a picture of the screen.)";
        }
        co_return ToolResult::ok(text);
    } catch (const ScreenFailure& failure) {
        // The model gets the failure's description as the tool's result. Exceptions of other types
        // pass through.
        co_return ToolResult::failed(failure.description);
    }
}

Tool ScreenAgentTools::look(Services services) {
    auto nature = looksAtScreen();
    nature.outcome = lookedAt;
    nature.trace = [](const ToolCall&, const ToolResult& result) -> QString {
        // The trace depends on this marker in the rendered text, so the wording here and in the
        // rendering must agree.
        bool omits = result.output.contains("[visible viewport]");
        return omits ? "look_at_screen(visible_viewport)" : "look_at_screen(window)";
    };
    return {.name = "look_at_screen",
            .description =
                "Shows the window the user is working in: its text, and every button, link and field "
                "with a number. Use the numbers with click, fill and propose_send.",
            .timeout = 20s,
            .run = [services](JsonObject, RequestScope scope) { return performLook(services, scope); },
            .nature = nature};
}

// Answers a call whose number matches no element. If the window was shown before, the answer is
// just the error for that number, from the overload that takes only the number. If not, it looks
// now and returns the window's text, so the model can choose a number without a separate look. The
// result is a failure either way, because the action itself was not done.
Task<ToolResult> noElement(int number, Services services, RequestScope scope) {
    if (scope->part<ScreenTask>().shown) co_return ToolResult::failed(noElement(number));
    try {
        auto look = co_await services.screen.look(scope);
        co_return ToolResult::failed(
            "Not done: the window had not been looked at. Call again with a number from it:\n"
            + WindowText::render(look, scope));
    } catch (const ScreenFailure& failure) {
        co_return ToolResult::failed("Not done: " + failure.description);
    }
}

// ---- read_window

static Task<ToolResult> performRead(Services services, QString requested, RequestScope scope) {
    services.screen.leaveClosedApp(scope);
    try {
        auto look = co_await services.screen.look(scope, ScreenSession::WebContent::awaited);
        // A login wall is rendered like a look, whatever scope was requested.
        if (look->isLoginWall()) co_return ToolResult::ok(WindowText::render(look, scope));
        auto part = WindowText::readScope(requested, scope->context.currentWords());
        co_return ToolResult::ok(WindowText::text(*look, part));
    } catch (const ScreenFailure& failure) {
        co_return ToolResult::failed(failure.description);
    }
}

Tool ScreenAgentTools::readWindow(Services services) {
    auto nature = looksAtScreen();
    nature.needs = {Need::form};
    nature.outcome = lookedAt;
    nature.trace = [](const ToolCall& call, const ToolResult&) {
        // This records the scope the model asked for, not the one readScope settled on. The
        // default must match the one used in run below.
        return "read_window(scope=" + call.arguments["scope"].stringValue().value_or("visible") + ")";
    };
    return {.name = "read_window",
            .description =
                "Reads text currently visible inside the active window's viewport (skipping off-screen "
                "scrolled items).",
            .parameters = {{"scope",
                            JsonSchema::string("Use \"visible\" (default). Pass \"full\" only if the user "
                                               "explicitly asked for the entire scrolled page."),
                            false}},
            .timeout = 20s,
            .run =
                [services](JsonObject arguments, RequestScope scope) {
                    auto requested = arguments["scope"].stringValue().value_or("visible");
                    return performRead(services, requested, scope);
                },
            .nature = nature};
}

// ---- scroll

// The wheel turns over the element or the middle of the window: elsewhere it could scroll another window.
static Task<std::optional<QPointF>> scrollPoint(Services services, std::optional<int> element,
                                                RequestScope scope) {
    // Finds where to turn the wheel: the middle of the visible part of the element, or else the
    // middle of the window. Nothing comes back if no window rectangle can be found.
    const auto& task = scope->part<ScreenTask>();
    const auto* shown = element ? task.element(*element) : nullptr;
    // Only the rectangle is kept, taken before the new look, so nothing below needs the element
    // pointer. No number, or a number that finds no element, leaves it empty and leads to the
    // middle of the window.
    auto seen = shown ? task.shown->shownPart(*shown) : QRectF();
    std::optional<QRectF> window;
    SnapshotPointer look;
    try {
        look = co_await services.screen.look(scope);
        // The first element stands for the window itself. If it has no frame, the window stays
        // unset and the loop below looks for its bounds.
        window = look->elements.front().frame;
    } catch (const ScreenFailure& failure) {
        // A window that cannot be read can still scroll.
        if (failure.kind == ScreenFailure::Kind::appClosed) throw;
    }
    auto app = services.screen.targetApp(scope);
    for (const auto& one : services.computer.windows.all()) {
        // The test for an unset window keeps the look's frame if there is one, and otherwise the
        // first on-screen window of the app.
        if (!window && app && one.pid == app->pid && one.onScreen) window = one.bounds;
    }
    if (!window) co_return std::nullopt;
    // A list can be far longer than its window.
    auto visible = seen.intersected(*window);
    // With a window from y 0 to 800 and a list seen from 100 to 5100, the overlap is 100 to 800
    // and the point lies at y 450. The list's own middle, 2600, would be below the window.
    auto point = visible.isEmpty() ? window->center() : visible.center();
    // The wheel turns numbers and changes what a closed list has chosen.
    for (const auto& one : look ? look->elements : std::vector<ScreenSnapshot::Element>()) {
        // A text field counts only while it has the focus; number controls and pop-up buttons
        // count at any time.
        bool turns = ControlNumber::isHeldBy(one.role) || one.role == Role::popUpButton
                     || (one.role == Role::textField && one.focused);
        // Only x changes: with a control whose left edge is at 300, a point at 340 moves to 298.
        // Elements later in the loop are tested against the moved point.
        if (turns && one.frame && one.frame->contains(point)) point.setX(one.frame->left() - 2);
    }
    co_return point;
}

// A coroutine of its own, so that its arguments live in the coroutine's frame. A lambda that was
// itself a coroutine would reach its captures through the lambda object, which must then outlive
// it.
static Task<bool> turnWheel(Services services, int lines, std::optional<QPointF> at, RequestScope scope) {
    co_return services.screen.pointer.scroll(lines, at, scope);
}

static Task<ToolResult> performScroll(Services services, bool down, std::optional<int> element,
                                      RequestScope scope) {
    std::optional<QPointF> at;
    try {
        // The order matters: the app is activated and the page checked before the point is worked
        // out, so the point fits the window as it then stands. A closed app, which scrollPoint
        // throws again, also ends in the catch below.
        co_await services.screen.activateTarget(scope);
        co_await services.screen.requirePage(scope);
        at = co_await scrollPoint(services, element, scope);
    } catch (const ScreenFailure& failure) {
        co_return ToolResult::failed("Not scrolled: " + failure.description);
    }
    if (!at) co_return ToolResult::failed("Not scrolled: there is no window to scroll.");
    // Negative lines scroll down. Everything is captured by value, and the same function serves
    // both tries below.
    std::function<Task<bool>()> turn = [=] { return turnWheel(services, down ? -8 : 8, at, scope); };
    bool scrolled = co_await turn();
    // Without a point, the window that was looked at comes forward.
    if (!scrolled) scrolled = co_await services.screen.inFront("scroll", {}, turn, scope);
    // Reached with false only after both the direct try and the one through inFront have failed.
    if (!scrolled) {
        co_return ToolResult::failed(
            "Not scrolled: the person is using the screen. Try again in a moment, or read what is visible.");
    }
    auto done = ToolResult::ok(QString("Scrolled ") + (down ? "down" : "up") + ".");
    co_return co_await WindowText::after(done, services.screen, services.clock, scope);
}

Tool ScreenAgentTools::scroll(Services services) {
    auto nature = looksAtScreen();
    nature.mostRepeats = 4;
    nature.title = L10n::Key::stepScroll;
    return {.name = "scroll",
            .description = "Scrolls the window up or down to show more.",
            .parameters = {{"direction", JsonSchema::choice({"up", "down"}, "up or down")},
                           {"element",
                            JsonSchema::integer("Optional element number inside the list or pane to scroll"),
                            false}},
            .run =
                [services](JsonObject arguments, RequestScope scope) {
                    // Whatever is not "up" scrolls down, a missing direction included.
                    bool down = arguments["direction"].stringValue() != "up";
                    return performScroll(services, down, elementNumber(arguments), scope);
                },
            .nature = nature};
}

} // namespace orvane
