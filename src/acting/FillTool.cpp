// Writes into a numbered field, and refuses what must not be written there.

#include "acting/AddressBar.h"
#include "acting/ElementNumber.h"
#include "acting/LetterDialog.h"
#include "acting/ScreenAgentTools.h"
#include "base/Text.h"
#include "letters/LetterRequest.h"
#include "letters/LetterState.h"
#include "platform/ControlNumber.h"
#include "request/RequestWords.h"
#include "screen/BeforePress.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"
#include "screen/OwnEmail.h"
#include "screen/ScreenChecks.h"
#include "screen/WindowText.h"
#include "tools/TaskPlan.h"
#include "tools/With.h"

#include <QFileInfo>

#include <algorithm>

namespace orvane {

using ScreenAgentTools::Services;
using Element = ScreenSnapshot::Element;

// Placing the caret may take a click, which would press a button. Spreadsheet cells are no fields, but take text.
static std::optional<QString> refusalForControl(const Element& field, int number, const ScreenSnapshot& look,
                                                const QString& text) {
    // The checks run in order and the first that applies gives the reason; an empty result means
    // that the control may be filled.
    if (!field.enabled) return "Not filled: " + isGreyedOut(number);
    // The person's next Return would run the text, so type_text asks them first.
    if (field.subrole == Subrole::terminal) {
        return "Not filled: [" + QString::number(number)
               + "] is a terminal. type_text writes a command there; the person runs it.";
    }
    // "Slide to pay" and "Delete my account in" may act as soon as they change.
    bool isList = field.role == Role::popUpButton;
    if ((isList || field.role == Role::slider) && judge(field, look).acts()) {
        return "Not filled: " + ScreenSnapshot::clip(field.label(), 80)
               + " would send, delete or pay. Tell the person; they do that themselves.";
    }
    // A list that does nothing grave is settled here, so the checks for numbers and roles below
    // never see it. A slider goes on to them.
    if (isList) return {};
    // A text in which DateWriter finds parts for this field skips the number checks, as a date
    // need not be one plain number.
    if (ControlNumber::isHeldBy(field.role) && DateWriter::partsFor(text, field, look).empty()) {
        auto shown = field.value.value_or("");
        // Times such as "00H:01m:18s" have these small buttons too.
        bool holdsOther = !shown.isEmpty() && !ControlNumber::in(shown);
        // While the field reads "00H:01m:18s", a bare "5" is refused, but "00H:05m:00s" passes,
        // being no plain number either. An empty field counts as one for numbers, so the next
        // check wants a number there.
        if (holdsOther && ControlNumber::in(text)) {
            return "Not filled: [" + QString::number(number) + "] reads " + ScreenSnapshot::quoted(shown)
                   + ". Give all of it, written in that way.";
        }
        if (!holdsOther && !ControlNumber::in(text))
            return "Not filled: [" + QString::number(number) + "] holds a number. Give one, without words.";
    }
    if (ElementRoles::editable.contains(field.role) || ControlNumber::isHeldBy(field.role)) return {};
    // "B3 60". The row of a file manager would take the text for a command.
    static const QRegularExpression cell("^[A-Z]{1,3}\\d+\\b");
    // A cell labelled "B3 60" matches, with one to three capitals and then digits, and so is no
    // entry. A cell labelled "Report" does not match and is treated like the row of a file
    // manager.
    bool isEntry = field.role == Role::row || (field.role == Role::cell && !field.label().contains(cell));
    // Other roles are let through unless one of three signs speaks against them: the role acts, it
    // is an entry in a list, or its words say that it acts. That is how a spreadsheet cell gets
    // past.
    if (!ElementRoles::acts(field.role) && !isEntry && !judge(field, look).acts()) return {};
    return "Not filled: [" + QString::number(number)
           + "] is no text field. Call look_at_screen and use the number of a field.";
}

// Only the person gives the numbers of cards, accounts and identities.
static std::optional<QString> refusalForNumber(const Element& field, const ScreenSnapshot& look,
                                               const QString& text, const RequestScope& scope) {
    auto context = ScreenChecks::guardedFieldContext(field, look);
    // Only fields whose surroundings name such a number are held to the person's own words; all
    // others leave here.
    if (!PressWords::guardedFields.isIn(context)) return {};
    // A number may be split over several fields, or written differently than it was said.
    bool isPart = std::ranges::any_of(scope->context.said(), [&](const QString& said) {
        // If the person said "4111 2222", a field that gets just "2222" passes as a part of it.
        // Both sides are folded first, so that they are compared in the same form.
        return Text::fold(said).contains(Text::fold(text));
    });
    if (isPart || scope->context.wasSaid(text)) return {};
    auto name = field.label().isEmpty() ? context.trimmed() : field.label();
    return "Not filled: " + ScreenSnapshot::quoted(name, 200)
           + " holds the person's card, account or identity number. Only a value they said themselves in "
             "this request goes there; ask them.";
}

// Sends the model to write_email when it would write the letter itself. All conditions must hold
// together: a body field inside a compose area, a text longer than 60, a request that wants a
// letter, and no letter yet. A short text therefore passes.
static std::optional<QString> refusalForLetter(const Element& field, const ScreenSnapshot& look,
                                               const QString& text, const RequestScope& scope) {
    auto label = field.label();
    // The body is told only by what its label is not, so a message field with an unfamiliar label
    // still counts. The test for a compose area below keeps other fields out.
    bool isBody = !ComposeReader::recipientWords.isIn(label) && !ComposeReader::subjectWords.isIn(label);
    // Once a letter is written or waiting, fill may change it. Without this, a longer correction
    // would be sent back to write_email each time.
    bool isWritten = scope->part<ScreenTask>().letter.isWritten || scope->part<LetterState>().waiting;
    if (!isBody || isWritten || !Text::isLongerThan(text, 60)
        || !LetterRequest::wantsLetter(scope->context.currentWords(), scope->part<Understanding>())
        || !ComposeReader::area(field.index, look))
        return {};
    return "Not filled: the person asked for a letter written for them. Call write_email with what it is "
           "for; it writes the subject and the message into this email.";
}

// The model only read the beginning, and takes the "…" for its end.
static std::optional<QString> refusalForCut(const Element& field, const QString& text) {
    // Cuts the value at the same limit as the view, to get what the model has read. Spaces and
    // line breaks are evened out on both sides, so a different wrapping does not hide the match. A
    // new text that does not repeat the cut beginning passes.
    auto shown = ScreenSnapshot::clip(field.value.value_or(""), ScreenSnapshot::mostOfValue).simplified();
    if (!shown.endsWith("…") || !text.simplified().contains(shown)) return {};
    return "Not filled: the text goes on where the view has “…”, and that would be lost. read_window shows "
           "it whole.";
}

static std::optional<QString> refusalForSubject(const Element& field, int number, const QString& text) {
    // Equal only if the whole text is one address. With words around it, or with two addresses,
    // the lists differ and the subject may be filled.
    bool isAddress = RequestWords::emails(text) == std::vector<QString>{text.trimmed()};
    if (!isAddress || !ComposeReader::subjectWords.isIn(field.label())) return {};
    return "Not filled: [" + QString::number(number)
           + "] is the subject. An address goes in the recipients field (To / Đến / Tới); if that line shows "
             "only a name, click it to open the field.";
}

// A path in an app's file dialog must lead where Orvane's own tools may go.
static QString asFile(const QString& text, const ScreenSnapshot& look, const PathPolicy& paths) {
    // A plain name such as "notes.txt" is no path and is returned as it is, as is any text outside
    // a file dialog.
    bool isPath = text.contains('/') || text.startsWith('.') || text.startsWith('~');
    if (!isPath || !FileDialog::isIn(look)) return text;
    bool isSaved = FileDialog::isForSaving(look.elements);
    // A name without a slash is taken from the home folder: ".profile" is checked as "~/.profile".
    // A path that is not allowed throws PathPolicy::Refusal, which performFill turns into a failed
    // result.
    return paths.check(text.contains('/') ? text : "~/" + text,
                       isSaved ? PathPolicy::Operation::write : PathPolicy::Operation::read);
}

// The warning for a text that cannot be taken back: a page reads it at once, and an app may store it.
static QString warning(const Element& field, const ScreenSnapshot& look, const QString& text,
                       const RequestScope& scope) {
    auto language = scope->part<TaskPlan>().language;
    // Each reason to ask adds a line, and empty ones are dropped at the end, so an empty result
    // means that nobody is asked. prepareFill and performFill both call this and the results are
    // compared, so it must give the same words while field, text and request stay the same.
    std::vector<QString> all{Leaving::question(AddressBar::parcel(field, look, text, scope), scope)};
    // An answer may need the person's words in a field, or a folder to look into, but none of the model's words: a page would
    // pass them on as the person's own, and an app would keep them.
    bool isKept = !searches(field, look) && !AddressBar::is(field, look) && !QFileInfo(text).isDir()
                  && !scope->context.wasSaid(text) && !Leaving::isFamiliar(text, scope);
    if (isKept && scope->part<Understanding>().onlyAsks())
        all.push_back(BeforePress::uncalled(field, look, scope));
    static const Phrases commands{"command", "lệnh"};
    // A field without a site counts as the app's, and so does one in a page that belongs to the
    // app. Fields of other pages do not get this line.
    bool isOfApp = look.siteOf(field.index).isEmpty() || ComposeReader::isInPageOfApp(field, look);
    if (isOfApp && commands.isIn(ScreenChecks::guardedFieldContext(field, look)))
        all.push_back(L10n::text(L10n::Key::cannotSee, language));
    if (auto lost = PersonsText::lost(field, look, text, scope); !lost.isEmpty())
        all.push_back(PersonsText::replacing(lost, 200, scope));
    std::erase(all, QString());
    return Text::joined(all, "\n");
}

// Runs before the person is asked, and settles what they approve. It leaves the visible text, the
// warning and the summary in the arguments, where mustAsk and performFill find them.
static Task<Tool::Preparation> prepareFill(JsonObject arguments, RequestScope scope) {
    auto number = elementNumber(arguments);
    auto look = scope->part<ScreenTask>().shown;
    const auto* element = number ? scope->part<ScreenTask>().element(*number) : nullptr;
    // Not refused here: performFill reports a missing or unknown number, and can show the window
    // with it.
    if (!element) co_return Tool::Preparation::ready(arguments);
    auto field = FieldWriter::fieldFor(*element, *look);
    auto now = co_await field.node.read();
    // If the read fails, the facts of the last look serve for the warning. performFill reads again
    // and stops if the field is gone.
    if (now) field.update(*now);
    // What the person approves holds nothing that they cannot see.
    auto text = Text::visible(arguments.text("text"));
    // Set only if the model gave a text. Otherwise a missing text would become an empty one, and
    // performFill would no longer notice that it is missing.
    if (arguments.contains("text")) arguments.set("text", text);
    // Refused once. If the model repeats the call, the person is asked.
    struct Told {
        bool isTold = false;
    };
    bool isAdded = RequestWords::asksToAdd(scope->context.currentWords())
                   && !PersonsText::lost(field, *look, text, scope).isEmpty();
    // The flag is touched only when the first condition holds, as && stops before it otherwise.
    // The first such call finds false and is refused; the next finds true and goes on to the
    // warning, which names the text that would be lost. It lasts for the request, not for one
    // field.
    if (isAdded && !std::exchange(scope->part<Told>().isTold, true)) {
        co_return Tool::Preparation::refused(
            "Not filled: this replaces what stands in the field, while something is to be added. Give its "
            "whole new text, with what is there now.");
    }
    auto warned = warning(field, *look, text, scope);
    if (!warned.isEmpty()) {
        // The summary starts with the place, such as "Notes — Title" for an app without a site,
        // followed by the warning and the whole text.
        std::vector<QString> places{look->siteOf(field.index), look->appName, field.label()};
        std::erase(places, QString());
        arguments.set("warning", warned);
        arguments.set("summary", Text::joined(places, " — ") + "\n" + warned + "\n\n" + text);
    }
    co_return Tool::Preparation::ready(arguments);
}

// Some dialogs save in the folder that they show, and take only a name.
static Task<ToolResult> fillPath(int number, QString path, Services services, RequestScope scope) {
    auto app = services.screen.targetApp(scope);
    FileDialog dialog({services.computer, services.clock, services.screen, services.writer.inserter},
                      app.value_or(App()), scope);
    bool takesOnlyNames = co_await dialog.takesOnlyNames();
    // A dialog that takes whole paths needs no more than this; the steps below are for the others.
    if (!takesOnlyNames) co_return co_await services.writer.fill(number, path, scope);
    // "/home/me/notes.txt" gives the folder "/home/me" here and the name "notes.txt" below. The
    // folder is checked before anything is written, so a wrong one leaves the dialog as it was.
    auto folder = path.section('/', 0, -2);
    if (!QFileInfo(folder).isDir())
        co_return ToolResult::failed("Not filled: there is no folder " + folder + ".");
    auto filled = co_await services.writer.fill(number, path.section('/', -1), scope);
    if (!filled.succeeded()) co_return filled;
    // The name alone does not say where the file goes. If the dialog stays in another folder, the
    // result must be a failure although the name was written, or the model would go on and save
    // there.
    bool isShown = co_await dialog.showFolder(folder);
    if (!isShown) {
        co_return ToolResult::failed("The name is there, but the dialog did not go to " + folder
                                     + " and would save elsewhere. Fill the name again with the whole path.");
    }
    co_return filled;
}

// The letter that is answered or forwarded stays below the new text.
static FieldWriter::Old oldIn(const Element& field, const ScreenSnapshot& look, const QString& text,
                              const RequestScope& scope) {
    auto area = ComposeReader::area(field.index, look);
    auto there = field.value.value_or("").simplified();
    bool goesOn =
        area && std::ranges::any_of(area->fields, [&](int index) {
            // The indexes come from the same look, so the element is there; passing an area of
            // another look would break this.
            const auto& one = *look.element(index);
            return ComposeReader::subjectWords.isIn(one.label()) && OwnEmail::goesOn(one.value.value_or(""));
        });
    // The old text is kept only in a text area that holds something. If the new text already
    // contains its first 40 characters, keeping it would show the letter twice. What Orvane typed
    // itself is a draft, and is replaced.
    bool isKept = goesOn && field.role == Role::textArea && !there.isEmpty()
                  && !text.simplified().contains(Text::first(there, 40))
                  && !scope->part<ScreenTask>().typedInto(field.node);
    return isKept ? FieldWriter::Old::keptBelow : FieldWriter::Old::replaced;
}

// Runs after any approval, when the window may have changed. It reads the field again, goes
// through the refusals, compares the warning with the approved one, and writes only when all of
// that has passed.
static Task<ToolResult> performFill(Services services, JsonObject arguments, RequestScope scope) {
    auto given = elementNumber(arguments);
    if (!given || !arguments["text"].stringValue())
        co_return ToolResult::failed("element and text are required.");
    int number = *given;
    auto text = *arguments["text"].stringValue();
    auto look = scope->part<ScreenTask>().shown;
    const auto* element = scope->part<ScreenTask>().element(number);
    if (!element) co_return co_await noElement(number, services, scope);
    // Check the field that the text will really go to.
    auto field = FieldWriter::fieldFor(*element, *look);
    auto now = co_await field.node.read();
    if (!now) {
        co_return ToolResult::failed("Element " + QString::number(number)
                                     + " is gone. Call look_at_screen again.");
    }
    // Either sign is enough: the element that the model named, or the field that the text would go
    // to. This stands before the refusals, because some of them quote what the field shows.
    if (now->isSecure() || element->isSecure()) {
        co_return ToolResult::failed(
            "That is a password field. The person signs in themselves; Orvane does not type passwords.");
    }
    field.update(*now);
    // In a document, empty lines at the start and end may be meant. Elsewhere they are cut, so
    // "\nHello\n" becomes "Hello".
    bool isDocument = field.role == Role::textArea && !ComposeReader::area(field.index, *look);
    while (!isDocument && text.startsWith('\n')) text.remove(0, 1);
    while (!isDocument && text.endsWith('\n')) text.chop(1);

    // Each check runs only if those before it found nothing, so the model gets one reason, the
    // first.
    auto refusal = LetterRequest::gapRefusal(text);
    if (!refusal) refusal = refusalForControl(field, number, *look, text);
    if (!refusal && AddressBar::is(field, *look)) refusal = AddressBar::refusal(text, services, scope);
    if (!refusal) refusal = refusalForNumber(field, *look, text, scope);
    if (!refusal) refusal = refusalForLetter(field, *look, text, scope);
    if (!refusal) refusal = refusalForSubject(field, number, text);
    if (!refusal) refusal = refusalForCut(field, text);
    // The only check that has to wait, so it comes last and only for editable fields. Its reason
    // lacks the opening words that the others bring along.
    if (!refusal && ElementRoles::editable.contains(field.role)) {
        refusal = co_await LetterDialog::refusal(look, services, scope);
        if (refusal) refusal = "Not filled: " + *refusal;
    }
    if (refusal) co_return ToolResult::failed(*refusal);
    // The person may have gone on writing while they were asked.
    auto approved = arguments.text("text");
    auto approvedWarning = arguments.text("warning");
    // Compares with the text as it was approved, not the trimmed one, because prepareFill built
    // its warning from that. If the person typed something into an empty field meanwhile, the new
    // warning names it, the two differ, and nothing is overwritten.
    if (warning(field, *look, approved, scope) != approvedWarning) {
        co_return ToolResult::failed("Not filled: [" + QString::number(number)
                                     + "] changed meanwhile. Call look_at_screen again.");
    }
    if (!approvedWarning.isEmpty())
        Leaving::noteAgreed(AddressBar::parcel(field, *look, approved, scope), scope);

    try {
        text = asFile(text, *look, services.paths);
    } catch (const PathPolicy::Refusal& refusal) {
        co_return ToolResult::failed("Not filled: " + refusal.description);
    }
    // Asked again after asFile, which may have changed the text. A bare name does not start with a
    // slash and is filled in the ordinary way below.
    bool isPath = text.startsWith('/') && FileDialog::isIn(*look);
    ToolResult filled;
    if (isPath) filled = co_await fillPath(number, text, services, scope);
    auto old = oldIn(field, *look, text, scope);
    if (!isPath) filled = co_await services.writer.fill(number, look, text, scope, old);
    if (filled.succeeded() && FieldWriter::isTool(field, *look)) {
        // Without the focus, the next key would replace the selection in the document.
        bool hasKeyboard = co_await field.node.focus(scope.stop);
        filled.output += hasKeyboard
                             ? " In a toolbar it may count only once Return is pressed; the keyboard is "
                               "there. The app's menus have it too."
                             : " In a toolbar it may not count yet. Use the app's menus.";
    }
    auto result = co_await WindowText::after(filled, services.screen, services.clock, scope);
    // Noted only after a successful write, with the text that really went in and the field as it
    // was before.
    if (filled.succeeded()) PersonsText::noteWanted(field, *look, text, scope);
    if (filled.succeeded() && isDocument) result.deeds = {Deed::text};
    co_return result;
}

// The person is asked only if prepareFill has set a warning. Both prepared keys come from there,
// and performFill relies on "warning" to tell whether the approval still fits.
Tool ScreenAgentTools::fill(Services services) {
    return {.name = "fill",
            .description =
                "Replaces the text in the field with this number. Never presses Enter, so it never sends.",
            .parameters = {{"element", JsonSchema::integer("Field number from look_at_screen")},
                           {"text", JsonSchema::string("The exact text to put in the field")}},
            .mustAsk = [](const JsonObject& arguments,
                          const RequestScope&) { return !arguments.text("warning").isEmpty(); },
            .timeout = 60s,
            .prepare = prepareFill,
            .preparedKeys = {"summary", "warning"},
            .run = with(services, performFill),
            .nature = {.alwaysShown = true, .taints = true, .title = L10n::Key::stepFill}};
}

} // namespace orvane
