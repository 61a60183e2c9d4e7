#include "screen/FieldWriter.h"

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "platform/ControlNumber.h"
#include "platform/Permissions.h"
#include "request/RequestWords.h"
#include "screen/ComposeReader.h"
#include "screen/ReadBack.h"
#include "screen/ScreenChecks.h"

#include <algorithm>
#include <cmath>

namespace orvane {

using Element = ScreenSnapshot::Element;

static ToolResult filled(QString output) {
    auto result = ToolResult::ok(std::move(output));
    result.deeds = {Deed::text};
    return result;
}

// A field may write a number in its own way: "80 px", "2.50". Only a number field may drop the zero of "0151".
static bool isSameNumber(const QString& shown, const QString& wanted, Role field) {
    static const QRegularExpression code("^0\\d");
    auto number = ControlNumber::in(wanted);
    return number && ControlNumber::in(shown) == number
           && (ControlNumber::isHeldBy(field) || !wanted.contains(code));
}

static bool takesText(const Element& element) {
    return ElementRoles::editable.contains(element.role) && !element.isSecure();
}

const Element& FieldWriter::fieldFor(const Element& element, const ScreenSnapshot& look) {
    // A picture in a paragraph may call itself a text.
    if (element.role == Role::popUpButton || element.role == Role::textArea) return element;
    auto inside = look.subtree(element.index).subspan(1);
    auto last = std::find_if(inside.rbegin(), inside.rend(), takesText);
    if (last != inside.rend()) return *last;
    if (ElementRoles::editable.contains(element.role)) return element;
    auto around = look.ancestors(element.index);
    for (size_t i = 0; i < around.size() && i < 6; ++i) {
        if (takesText(*around[i])) return *around[i];
    }
    return element;
}

bool FieldWriter::isTool(const Element& field, const ScreenSnapshot& look) {
    return look.hasAncestor(field.index, Role::toolbar) && !look.hasWebContent()
           && !ComposeReader::area(field.index, look);
}

// One text on its way into one field.
class FieldWriter::Filling {
public:
    Filling(FieldWriter& writer, int number, const Element& field, SnapshotPointer look, App app,
            QString text, Old old, RequestScope scope)
        : m_writer(writer),
          m_screen(writer.m_screen),
          m_clock(writer.m_clock),
          m_name("[" + QString::number(number) + "]"),
          m_field(field),
          m_look(look),
          m_before(look),
          m_app(std::move(app)),
          m_text(std::move(text)),
          m_keepsOld(old == Old::keptBelow),
          m_scope(std::move(scope)) {}

    Task<ToolResult> run();

private:
    enum class Way { focus, press, clickCentre, clickRow };

    Task<std::optional<QString>> value() const;
    Task<bool> holdsCaret() { return ScreenChecks::holdsCaret(m_field, m_look, m_screen, m_scope); }
    Task<bool> holdsCaretWithin(Duration limit);
    // False if the app does not take the caret this way.
    Task<bool> place(Way way);
    Task<bool> clickCentre(Element element);
    bool isFree(const Element& element) const;
    Task<bool> getCaret(Way way);
    Task<bool> isPassword();

    Task<std::optional<ToolResult>> write();
    Task<bool> goesBack();
    Task<std::optional<ToolResult>> paste(bool inFront);
    Task<std::optional<ToolResult>> outcome();
    Task<ToolResult> typeInFront();
    Task<std::optional<ToolResult>> inFront();
    ToolResult isPaused() const {
        return ToolResult::failed(
            "Paused filling " + m_name + " in " + appName()
            + " because you are actively using the screen.\nNothing was done; try again "
              "in a moment.");
    }
    QString appName() const { return m_app.name.isEmpty() ? "The app" : m_app.name; }
    void note() { m_screen.noteTyped(m_field.node, m_text, m_scope); }

    FieldWriter& m_writer;
    ScreenSession& m_screen;
    Clock& m_clock;
    // "[12]"
    QString m_name;
    Element m_field;
    // The look that has the field, and the look from before anything was typed.
    SnapshotPointer m_look, m_before;
    App m_app;
    QString m_text;
    bool m_keepsOld;
    RequestScope m_scope;
    // The field's text before the writing. It proves nothing.
    std::optional<QString> m_shownBefore;
    bool m_wasDelivered = false;
    // The app was brought to the front just for this text.
    bool m_isBorrowed = false;
};

Task<std::optional<QString>> FieldWriter::Filling::value() const {
    auto now = co_await m_field.node.read();
    co_return now ? now->value : std::nullopt;
}

// ---- The caret

Task<bool> FieldWriter::Filling::holdsCaretWithin(Duration limit) {
    auto holds = [this] { return holdsCaret(); };
    return ScreenChecks::pollUntil(m_clock, limit, 50ms, holds, m_scope.stop);
}

// Whether no button lies at the point of the click.
bool FieldWriter::Filling::isFree(const Element& element) const {
    return std::ranges::none_of(m_look->subtree(element.index), [&](const Element& one) {
        return ElementRoles::acts(one.role) && one.frame && element.frame
               && one.frame->contains(element.frame->center());
    });
}

Task<bool> FieldWriter::Filling::clickCentre(Element element) {
    if (!isFree(element)) co_return false;
    co_return co_await m_screen.click(element.node, m_scope);
}

Task<bool> FieldWriter::Filling::place(Way way) {
    bool isPlaced = false;
    if (way == Way::clickRow) {
        auto around = m_look->ancestors(m_field.index);
        for (size_t i = 0; i < around.size() && i < 3 && !isPlaced; ++i) {
            const auto& frame = around[i]->frame;
            bool isRow = frame && frame->height() >= 16 && frame->height() <= 80 && frame->width() >= 40;
            if (isRow) isPlaced = co_await clickCentre(*around[i]);
        }
        co_return isPlaced;
    }
    if (way == Way::focus) isPlaced = co_await m_field.node.focus(m_scope.stop);
    if (way == Way::clickCentre) isPlaced = co_await clickCentre(m_field);
    if (!isPlaced) isPlaced = co_await m_field.node.press(m_scope.stop);
    co_return isPlaced;
}

Task<bool> FieldWriter::Filling::getCaret(Way way) {
    bool isPlaced = co_await place(way);
    // In the background many apps take no caret. They come forward later.
    if (!isPlaced && m_screen.pointer.backgroundApp(m_scope)) co_return co_await holdsCaret();
    bool holds = co_await holdsCaretWithin(300ms);
    if (holds) co_return true;
    // The click may have redrawn the field.
    try {
        auto look = co_await m_screen.look(m_scope);
        if (const auto* again = ScreenChecks::redrawn(m_field, *look)) {
            m_field = *again;
            m_look = look;
            holds = co_await holdsCaret();
            if (!holds) co_await clickCentre(m_field);
            holds = co_await holdsCaretWithin(250ms);
        }
    } catch (const ScreenFailure&) {
        // Keep the earlier look.
    }
    co_return holds;
}

// Checks the focused element, because it gets the keys, whichever field was chosen.
Task<bool> FieldWriter::Filling::isPassword() {
    auto focused = co_await m_screen.focusedElement(m_scope);
    if (!focused) co_return false;
    auto facts = co_await focused->read();
    co_return facts && facts->isSecure();
}

// ---- Writing

// The result for the model; nothing if the field shows nothing of the text.
Task<std::optional<ToolResult>> FieldWriter::Filling::outcome() {
    // A sheet hides the apostrophe that keeps a text as it is.
    bool isKept = m_field.role == Role::cell && m_text.startsWith('\'');
    auto text = m_text.sliced(isKept);
    auto wanted = ReadBack::normalized(text);
    auto beginning = ReadBack::normalized(Text::first(text, 40));
    auto deadline = m_clock.steady() + 250ms;
    auto shown = co_await value();
    auto shows = [&] {
        return shown != m_shownBefore && ReadBack::normalized(shown.value_or("")).contains(beginning);
    };
    while (!shows() && m_clock.steady() < deadline) {
        co_await m_clock.sleep(50ms, m_scope.stop);
        shown = co_await value();
    }
    // A field may shorten a text, or write a number in its own way.
    bool isAltered = shown != m_shownBefore && !shown.value_or("").isEmpty();
    if (shows() || isAltered) {
        note();
        auto now = ReadBack::normalized(shown.value_or(""));
        if (m_field.role == Role::cell && m_text.startsWith('=') && now != wanted) {
            co_return filled("Filled " + m_name + ", which works out to "
                             + ScreenSnapshot::quoted(shown.value_or(""), 120) + ".");
        }
        // An entry of a list begins with its number.
        static const QRegularExpression number(R"(^(?:\d+[.)]|\p{P}|\p{S})\s+)");
        bool isEntry = QString(now).remove(number) == QString(wanted).remove(number);
        if (now != wanted && !isEntry && !(m_keepsOld && now.contains(wanted))
            && !isSameNumber(now, wanted, m_field.role)) {
            co_return filled(
                "Filled " + m_name + ", but it now reads " + ScreenSnapshot::quoted(shown.value_or(""), 120)
                + " — not exactly what was asked. Fill it again"
                + (m_field.role == Role::cell ? ", with an apostrophe before it to keep it as it is." : "."));
        }
        if (!m_isBorrowed) co_return filled("Filled " + m_name + ".");
        co_return filled("Filled " + m_name + " (" + appName()
                         + " takes typing only in front: it was brought forward for a moment).");
    }

    // The field may be about to turn the address into a chip. A comma makes it do so.
    bool isRecipient =
        !RequestWords::emails(m_text).empty() && ComposeReader::recipientWords.isIn(m_field.label());
    if (isRecipient && shown.value_or("").isEmpty()) {
        auto chip = co_await ScreenChecks::chip(m_field, m_text, m_before, m_screen, m_scope);
        bool holds = false;
        // Only after a paste, or the comma would come before the address.
        if (!chip && m_wasDelivered) holds = co_await holdsCaret();
        if (holds) {
            TextInserter::Options options{.background = m_screen.pointer.backgroundApp(m_scope).has_value()};
            try {
                co_await m_writer.inserter.insert(",", m_app, options, m_scope);
            } catch (const TextInserter::Failure&) {
                // The next check shows the result.
            }
            co_await m_clock.sleep(400ms, m_scope.stop);
            chip = co_await ScreenChecks::chip(m_field, m_text, m_before, m_screen, m_scope);
        }
        if (chip) {
            note();
            co_return filled("Filled " + m_name + ": the field turned it into "
                             + ScreenSnapshot::quoted(*chip) + " beside it. Go on with the next field.");
        }
    }
    co_return std::nullopt;
}

// Sets the text without keyboard and caret, whichever app is in front.
Task<std::optional<ToolResult>> FieldWriter::Filling::write() {
    bool taken = co_await m_field.node.setValue(m_text, m_scope.stop);
    if (!taken) co_return std::nullopt;
    auto done = co_await outcome();
    bool isBack = false;
    if (done && ControlNumber::isHeldBy(m_field.role)) isBack = co_await goesBack();
    co_return isBack ? std::nullopt : done;
}

// A player's slider may show the new position, and jump back a moment later.
Task<bool> FieldWriter::Filling::goesBack() {
    auto before = ControlNumber::in(m_shownBefore.value_or("")), wanted = ControlNumber::in(m_text);
    if (!before || !wanted) co_return false;
    co_await m_clock.sleep(400ms, m_scope.stop);
    auto shown = co_await value();
    auto now = ControlNumber::in(shown.value_or(""));
    bool isNearer = now && std::abs(*now - *before) < std::abs(*now - *wanted);
    co_return isNearer;
}

Task<std::optional<ToolResult>> FieldWriter::Filling::paste(bool inFront) {
    bool hidesText = co_await isPassword();
    if (hidesText) {
        co_return ToolResult::failed(
            "That is a password field. The person signs in themselves; Orvane does not type passwords.");
    }
    // In a document of several paragraphs, that would select them all.
    auto isParagraph = [&](const Element& one) {
        return one.role == Role::textArea && one.parent == m_field.parent && one.label().isEmpty();
    };
    if (isParagraph(m_field) && !m_look->hasWebContent()
        && std::ranges::count_if(m_look->elements, isParagraph) > 1) {
        co_return ToolResult::failed(
            "Not filled: " + m_name
            + " is one paragraph of several, and takes no new text as a whole. Click "
              "it, then use press_key and type_text.");
    }
    // Selects the old text, so that the new one replaces it in one step. Not in a spreadsheet: that would select all cells,
    // and a text replaces the chosen cell anyway.
    bool isField = ElementRoles::editable.contains(m_field.role);
    // In an empty recipient field, this would select the recipients beside it.
    bool isBesideOthers = m_field.value == "" && ComposeReader::recipientWords.isIn(m_field.label());
    auto place = Qt::CTRL | (m_keepsOld ? Qt::Key_Home : isBesideOthers ? Qt::Key_End : Qt::Key_A);
    // Evolution overwrites the first line of an answer unless the caret has moved.
    bool isMoved = !m_keepsOld || !isField || m_screen.pointer.key(Qt::CTRL | Qt::Key_End, m_scope);
    if (!isMoved || (isField && !m_screen.pointer.key(place, m_scope))) co_return std::nullopt;
    co_await m_clock.sleep(80ms, m_scope.stop);
    if (m_text.isEmpty()) {
        // To clear a field, delete the selection.
        m_wasDelivered = m_screen.pointer.key(Qt::Key_Delete, m_scope);
        co_return co_await outcome();
    }
    TextInserter::Options options{.forcePaste = true,
                                  .background = !inFront,
                                  .replacesAll = isField && !m_keepsOld,
                                  .standsAbove = m_keepsOld};
    try {
        co_await m_writer.inserter.insert(m_text, m_app, options, m_scope);
    } catch (const TextInserter::Failure& failure) {
        co_return ToolResult::failed(failure.description);
    }
    m_wasDelivered = true;
    co_return co_await outcome();
}

Task<ToolResult> FieldWriter::Filling::run() {
    m_shownBefore = co_await value();
    m_scope->part<ScreenTask>().written = m_field.node;
    m_scope->part<ScreenTask>().writesCell = false;
    if (m_shownBefore == m_text) co_return filled("Filled " + m_name + ".");
    // A sheet's formula bar shows the cell's old text again when it gets the keyboard, so it gets that first.
    if (isTool(m_field, *m_look)) co_await m_field.node.focus(m_scope.stop);
    std::optional<ToolResult> done;
    if (!m_keepsOld) done = co_await write();
    if (done) co_return *done;
    if (!DateWriter::partsFor(m_text, m_field, *m_look).empty())
        co_return co_await m_writer.dates.fill(m_name, m_field, m_look, m_text, m_scope);
    // A click would set the control to the value at that point.
    if (ControlNumber::isHeldBy(m_field.role)) {
        co_return ToolResult::failed("Not filled: " + m_name + " reads "
                                     + ScreenSnapshot::quoted(m_shownBefore.value_or(""))
                                     + " and takes no other number. Use a button beside it, such as a date "
                                       "picker's; else tell the person, who sets it there.");
    }

    bool isBehind = m_screen.pointer.backgroundApp(m_scope).has_value();
    // In front, the keys go wherever the person's own keys go.
    bool isFree = isBehind || m_screen.arbitrator.canPostGlobalInput();
    if (!isFree)
        isFree = co_await m_screen.arbitrator.awaitUserYield(appName(), "type into " + appName(), m_scope);
    if (!isFree) co_return isPaused();
    // If the person is on another tab of the window, keys and clicks would disturb them.
    co_await m_screen.requirePage(m_scope);
    for (auto way : {isBehind ? Way::press : Way::focus, Way::clickCentre, Way::clickRow}) {
        bool hasCaret = co_await getCaret(way);
        if (!hasCaret) {
            OrvaneLog::automation.debug("[Fill] " + m_name
                                        + " took no caret: " + ElementRoles::name(m_field.role) + " \""
                                        + personal(m_field.label()) + "\"");
            continue;
        }
        done = co_await paste(!isBehind);
        if (done) co_return *done;
        // A field that cannot be read could get the text twice.
        if (m_wasDelivered && m_keepsOld && !m_shownBefore) isBehind = false;
        if (m_wasDelivered && (isBehind || m_keepsOld)) break;
        // The person may have gone elsewhere meanwhile.
        if (m_wasDelivered) co_await m_screen.requirePage(m_scope);
    }
    // Some desktops do not let programs type. Then neither another field nor a click helps.
    auto reason = m_writer.m_permissions.reason(SystemPermission::inputMonitoring);
    if (!reason.isEmpty() && (isBehind || !m_wasDelivered))
        co_return ToolResult::failed("Not typed: " + m_name + " takes text only from the keyboard. "
                                     + reason);
    if (isBehind) co_return co_await typeInFront();
    if (!m_wasDelivered) {
        co_return ToolResult::failed("Could not put the caret in " + m_name
                                     + ", so nothing was typed. Click the field or the row that holds it, "
                                       "then fill it again.");
    }
    note();
    co_return ToolResult::ok("Typed into " + m_name
                             + ", but its text does not show it. Look again and try another field.");
}

// ---- For apps that take nothing behind other windows

Task<std::optional<ToolResult>> FieldWriter::Filling::inFront() {
    m_isBorrowed = true;
    bool hasCaret = co_await getCaret(Way::focus);
    if (!hasCaret) hasCaret = co_await getCaret(Way::clickCentre);
    if (!hasCaret) co_return std::nullopt;
    co_return co_await paste(true);
}

Task<ToolResult> FieldWriter::Filling::typeInFront() {
    OrvaneLog::automation.info("[Fill] " + appName()
                               + " takes no typing from behind; requesting temporary focus.");
    FocusArbitrator::Borrow borrow{.app = m_app, .reason = "type into " + appName(), .check = [this] {
                                       return m_screen.requirePage(m_scope);
                                   }};
    std::function<Task<std::optional<ToolResult>>()> work = [this] { return inFront(); };
    try {
        auto done =
            co_await m_screen.arbitrator.withTemporaryFocus<std::optional<ToolResult>>(borrow, work, m_scope);
        if (done) co_return *done;
    } catch (const UnclearWindow& unclear) {
        co_return ToolResult::failed("Not typed: " + unclear.description);
    } catch (const FocusError&) {
        co_return isPaused();
    }
    co_return ToolResult::failed("Not typed: " + appName() + " took nothing in " + m_name
                                 + ", even brought to the front. Do not fill it again; tell the person what "
                                   "could not be typed.");
}

Task<ToolResult> FieldWriter::fill(int number, QString text, RequestScope scope) {
    auto look = scope->part<ScreenTask>().shown;
    return fill(number, look, std::move(text), std::move(scope));
}

// Mail programs complete typed addresses, such as "an@example.com" to "lan@example.com", but not in angle brackets.
static QString withWholeAddresses(const QString& text, const Element& field, const ScreenSnapshot& look) {
    if (!ComposeReader::recipientWords.isIn(field.label()) || !look.siteOf(field.index).isEmpty())
        return text;
    auto addresses = text.split(',');
    for (auto& one : addresses) {
        one = one.trimmed();
        if (RequestWords::emailsInAnyScript(one) != std::vector<QString>{one}) return text;
        one = "<" + one + ">";
    }
    return addresses.join(", ");
}

Task<ToolResult> FieldWriter::fill(int number, SnapshotPointer look, QString text, RequestScope scope,
                                   Old old) {
    const auto* element = look ? look->element(number) : nullptr;
    if (!element) {
        co_return ToolResult::failed("There is no element " + QString::number(number)
                                     + " on the last look. Call look_at_screen first.");
    }
    auto app = m_screen.targetApp(scope);
    if (!app) co_return ToolResult::failed("No app to type into.");
    co_await m_screen.activateTarget(scope);
    if (element->role == Role::popUpButton) co_return co_await lists.choose(number, *element, text, scope);
    auto field = fieldFor(*element, *look);
    text = withWholeAddresses(text, field, *look);
    Filling filling(*this, number, field, look, *app, text, old, scope);
    try {
        co_return co_await filling.run();
    } catch (const ScreenFailure& failure) {
        co_return ToolResult::failed(failure.description);
    }
}

} // namespace orvane
