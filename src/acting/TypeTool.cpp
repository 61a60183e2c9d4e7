// "type_text": writes at the caret in one of the person's documents. It never sends, and it does not write messages.

#include "acting/AddressBar.h"
#include "acting/LetterDialog.h"
#include "base/Text.h"
#include "letters/LetterRequest.h"
#include "platform/Apps.h"
#include "request/Doubts.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"
#include "screen/WindowText.h"
#include "tools/TaskPlan.h"
#include "tools/With.h"

#include <algorithm>

namespace orvane {

using ScreenAgentTools::Services;
using Element = ScreenSnapshot::Element;

namespace {

using Refusal = std::optional<QString>;

QString nameOf(const std::optional<App>& app, const char* otherwise) {
    return app && !app->name.isEmpty() ? app->name : QString(otherwise);
}

// ---- The app

std::vector<QString> lettersIn(const QString& text) {
    std::vector<QString> runs(1);
    for (QChar one : Text::fold(text)) {
        if (one.isLetter()) {
            runs.back() += one;
        } else if (!runs.back().isEmpty()) {
            runs.push_back({});
        }
    }
    std::erase(runs, QString());
    return runs;
}

std::optional<App> namedApp(const Services& services, const App& target, const QString& request) {
    auto said = lettersIn(request);
    for (const auto& app : services.computer.apps.running()) {
        if (app.kind != App::Kind::regular || app == target) continue;
        auto words = lettersIn(app.name);
        std::erase_if(words, [](const QString& word) { return word.size() <= 3; });
        bool isNamed = !words.empty() && std::ranges::all_of(words, [&](auto& word) {
            return std::ranges::count(said, word) > 0;
        });
        if (isNamed) return app;
    }
    return {};
}

Refusal refusalForTarget(const Services& services, const RequestScope& scope) {
    const auto& understanding = scope->part<Understanding>();
    if (understanding.wasRead && understanding.send) {
        return "Not typed: this request sends something. Open the conversation or email it goes to, write in "
               "its box with fill(element: …, text: …), then propose_send. To search or fill a page, use "
               "fill on its field.";
    }
    auto target = services.screen.targetApp(scope);
    if (!target) return {};
    auto request = scope->context.currentWords();
    auto named = namedApp(services, *target, request);
    bool isNamedToo = !target->name.isEmpty() && Text::fold(request).contains(Text::fold(target->name));
    if (!named || isNamedToo) return {};
    return "Not typed: the person asked for this in " + named->name + ", but the keys would go to "
           + nameOf(target, "another app") + ". open_app " + named->name
           + " first, look_at_screen, then write in its field with fill.";
}

// ---- The field

Refusal refusalForField(std::optional<int> focused, SnapshotPointer look, const RequestScope& scope) {
    const auto* field = focused ? look->element(*focused) : nullptr;
    bool isField = field && ElementRoles::editable.contains(field->role);
    // Outside a text field, a letter may press a button of a question or choose a menu entry, and a space presses a button.
    bool isQuestion = look->elements.front().subrole == Subrole::dialog;
    bool isControl = field && ElementRoles::acts(field->role) && field->role != Role::incrementor;
    if (!isField && (isQuestion || isControl || !ComposeReader::areas(*look).empty())) {
        return "Not typed: no text field is focused in this window. Write into a field with fill(element: …, "
               "text: …); sending happens only with propose_send.\n"
               + WindowText::render(look, scope);
    }
    // A path typed in pieces could lead anywhere.
    if (FileDialog::isIn(*look))
        return "Not typed: this dialog takes a file. Write its whole name at once, with fill.";
    auto area = focused ? ComposeReader::area(*focused, *look) : std::nullopt;
    if (!area) return {};
    auto number = [](int element) { return "[" + QString::number(element) + "]"; };
    auto button =
        area->send ? "the send button " + number(*area->send) : "the call button " + number(*area->call);
    return "Not typed: the focused field " + number(*focused) + " is where a message is written, next to "
           + button + ". Use fill(element: " + QString::number(*focused)
           + ", text: …) instead; it never sends. Sending happens only with propose_send and the send "
             "button's number, after the person sees the preview and approves it.\n"
           + WindowText::render(look, scope);
}

struct Place {
    SnapshotPointer look;
    std::optional<int> focused;
    // Set if the app has closed, or if the text would go into a question that nobody has read.
    Refusal refusal;
};

// Names no field if the window cannot be read.
Task<Place> focusedPlace(Services services, RequestScope scope) {
    Place place;
    try {
        place.look = co_await services.screen.look(scope);
    } catch (const ScreenFailure& failure) {
        if (failure.kind == ScreenFailure::Kind::awaitsAnswer
            || failure.kind == ScreenFailure::Kind::appClosed)
            place.refusal = "Not typed: " + failure.description;
        co_return place;
    }
    auto isField = [](const Element& one) { return ElementRoles::editable.contains(one.role); };
    auto focused = co_await services.screen.focusedElement(scope);
    if (focused) place.focused = place.look->index(*focused);
    if (place.focused && isField(*place.look->element(*place.focused))) co_return place;
    // A word processor reports a paragraph of the field as focused.
    for (const auto& one : place.look->elements) {
        if (one.focused && isField(one)) place.focused = one.index;
    }
    co_return place;
}

// "Notes — Title": where the keys would go, for the person to see.
QString nameOf(const Place& place, const Services& services, const RequestScope& scope) {
    auto name = nameOf(services.screen.targetApp(scope), "the app in front");
    const auto* field = place.focused ? place.look->element(*place.focused) : nullptr;
    auto site = !place.look ? QString() : field ? place.look->siteOf(field->index) : place.look->site();
    if (!site.isEmpty()) name += " — " + site;
    if (!place.look) return name;
    // Whether the sheet or the window around it has the keyboard, an app may tell differently from one moment to the next.
    bool isField = field && ElementRoles::editable.contains(field->role) && !field->label().isEmpty();
    auto words = isField ? field->label() : place.look->windowTitle;
    return words.isEmpty() ? name : name + " — " + ScreenSnapshot::clip(words, 50);
}

// What the text would replace. A word processor reports each paragraph as a field.
QString selectedAt(const Element& field, const ScreenSnapshot& look) {
    std::vector<QString> texts;
    for (const auto& one : look.elements) {
        if (one.parent == field.parent) texts.push_back(one.selectedText);
    }
    std::erase(texts, QString());
    return Text::joined(texts, "\n");
}

struct Judgement {
    Refusal refusal;
    // Where the keys go, and the question about what would leave or be lost.
    QString place, leaves;
    Leaving::Parcel parcel;
    // What the text would do otherwise than the model may think.
    Refusal doubt;
    // In a terminal, the person's next Return runs the text.
    bool isCommand = false;
    bool isCell = false;
};

Task<Judgement> judge(Services services, QString text, RequestScope scope) {
    auto refusal = refusalForTarget(services, scope);
    if (refusal) co_return Judgement{refusal, {}, {}, {}};
    auto place = co_await focusedPlace(services, scope);
    refusal = place.refusal;
    if (place.look) refusal = refusalForField(place.focused, place.look, scope);
    if (place.look && !refusal) {
        refusal = co_await LetterDialog::refusal(place.look, services, scope);
        if (refusal) refusal = "Not typed: " + *refusal;
    }
    const auto* field = place.look && place.focused ? place.look->element(*place.focused) : nullptr;
    if (!refusal && field && AddressBar::is(*field, *place.look))
        refusal = AddressBar::refusal(text, services, scope);
    auto parcel = field ? AddressBar::parcel(*field, *place.look, text, scope) : Leaving::Parcel();
    auto leaves = Leaving::question(parcel, scope);
    Refusal doubt;
    if (field && field->role == Role::textArea && field->subrole != Subrole::terminal) {
        auto marked = selectedAt(*field, *place.look);
        if (!marked.isEmpty()) {
            doubt = "Not typed: " + ScreenSnapshot::quoted(marked, 80)
                    + " is marked there, and the text would replace it. Call again if that is meant; else "
                      "fill the field with its whole new text.";
            leaves += (leaves.isEmpty() ? "" : "\n") + PersonsText::replacing(marked, 200, scope);
        }
    }
    bool isCommand = field && field->subrole == Subrole::terminal;
    // In the background, a spreadsheet reports no focused cell.
    bool isSheet = place.look && !place.look->hasWebContent()
                   && std::ranges::count(place.look->elements, Role::table, &Element::role) > 0;
    bool isCell = isSheet && !(field && ElementRoles::editable.contains(field->role));
    co_return Judgement{refusal, nameOf(place, services, scope), leaves, parcel, doubt, isCommand, isCell};
}

// ---- The tool

QString summaryOf(const QString& place, const QString& leaves, const QString& text) {
    return (leaves.isEmpty() ? QString() : leaves + "\n\n") + place + ": " + text;
}

Task<Tool::Preparation> prepare(Services services, JsonObject arguments, RequestScope scope) {
    auto text = Text::visible(arguments.text("text"));
    arguments.set("text", text);
    if (auto gap = LetterRequest::gapRefusal(text)) co_return Tool::Preparation::refused(*gap);
    auto [refusal, place, leaves, parcel, doubt, isCommand, isCell] = co_await judge(services, text, scope);
    if (!refusal && doubt && scope->part<Doubts>().isNew(*doubt)) refusal = doubt;
    if (refusal) co_return Tool::Preparation::refused(*refusal);
    arguments.set("summary", summaryOf(place, leaves, text));
    if (!leaves.isEmpty()) arguments.set("leaves", leaves);
    if (isCommand) arguments.set("is_command", true);
    co_return Tool::Preparation::ready(arguments);
}

Task<ToolResult> perform(Services services, JsonObject arguments, RequestScope scope) {
    auto text = arguments.text("text");
    if (text.isEmpty()) co_return ToolResult::failed("text is required");
    // The person may have gone elsewhere while they were asked.
    auto [refusal, place, leaves, parcel, doubt, isCommand, isCell] = co_await judge(services, text, scope);
    if (refusal) co_return ToolResult::failed(*refusal);
    auto approved = arguments["summary"].stringValue();
    if (approved && (*approved != summaryOf(place, leaves, text))) {
        co_return ToolResult::failed("Not typed: the keys would now go to " + place
                                     + ", not where the person agreed to. Ask again with type_text.");
    }

    if (approved) Leaving::noteAgreed(parcel, scope);
    scope->part<ScreenTask>().written.reset();
    scope->part<ScreenTask>().writesCell = isCell;
    auto app = services.screen.targetApp(scope);
    TextInserter::Outcome outcome;
    try {
        outcome = co_await services.writer.inserter.insert(text, app, {}, scope);
    } catch (const TextInserter::Failure& failure) {
        co_return ToolResult::failed(failure.description);
    } catch (const ScreenFailure& failure) {
        co_return ToolResult::failed("Not typed: " + failure.description);
    }
    if (outcome.isMissing) {
        co_return ToolResult::failed("Not typed: the field in " + outcome.appName
                                     + " shows nothing of the text. Call look_at_screen, then write into a "
                                       "field with fill.");
    }
    auto field = co_await services.screen.focusedElement(scope);
    if (field) services.screen.noteTyped(*field, text, scope);
    auto result = ToolResult::ok(
        "Typed " + QString::number(Text::length(text)) + " characters into " + outcome.appName + ". "
        + (outcome.isConfirmed ? "The field now shows it."
                               : "The field could not be read back, so it is not confirmed it landed.")
        + " Nothing was sent; the user presses Enter.");
    if (outcome.isConfirmed) result.deeds = {Deed::text};
    co_return result;
}

std::optional<QString> typedCount(const ToolCall& call, const ToolResult&, AppLanguage language) {
    auto count = Text::length(call.arguments.text("text"));
    return L10n::format(L10n::Key::typedCount, language, {QString::number(count)});
}

} // namespace

Tool ScreenAgentTools::typeText(Services services) {
    return {.name = "type_text",
            .description = "Types text into the field the user is focused on in their own app (a document, a "
                           "note, an editor). It does not press Enter or send anything. Not for message, "
                           "chat or email boxes: write those with fill and send with propose_send.",
            .parameters = {{"text", JsonSchema::string("Exactly the text to type")}},
            .tierProvider =
                [&settings = services.settings](const RequestScope&) {
                    bool isAllowed = settings.boolean(typesWithoutAskingSetting).value_or(false);
                    return isAllowed ? SecurityTier::safe : SecurityTier::sensitive;
                },
            .mustAsk =
                [](const JsonObject& arguments, const RequestScope&) {
                    return !arguments.text("leaves").isEmpty() || arguments.contains("is_command");
                },
            .prepare = with(services, prepare),
            .preparedKeys = {"summary", "leaves", "is_command"},
            .run = with(services, perform),
            .nature = {.alwaysShown = true,
                       .title = L10n::Key::stepType,
                       .doing = L10n::Key::typingText,
                       .asks = L10n::Key::willType,
                       .types = true,
                       .outcome = typedCount}};
}

std::vector<Tool> ScreenAgentTools::all(Services services) {
    return {typeText(services), look(services),        readWindow(services),
            click(services),    fill(services),        pressKey(services),
            scroll(services),   proposeSend(services), confirmClick(services)};
}

} // namespace orvane
