/*
 * Gets a text into another app by trying ways in turn: a direct write through accessibility, a
 * paste, then key presses. `insert` cleans the text, picks the app and makes the first attempt;
 * what follows runs either in the background or through `inFront`, which borrows the focus and
 * hands over to `write`. Each way reads the focused field before it acts, and `look` compares the
 * field with that earlier value afterwards. Only a field that visibly stayed the same leads to
 * another attempt, because a second one after an unclear result could put the text in twice.
 */
#include "screen/TextInserter.h"

#include "base/Files.h"
#include "base/Text.h"
#include "platform/Accessibility.h"
#include "platform/Clipboard.h"
#include "platform/Permissions.h"

#include <QRegularExpression>
#include <QTextBoundaryFinder>

namespace orvane {

// Only `noKeyboard` uses `reason`, and kinds such as `notTrusted` ignore `app`, so both may be
// left empty there.
static QString sentence(TextInserter::Failure::Kind kind, const QString& app, const QString& reason) {
    using Kind = TextInserter::Failure::Kind;
    switch (kind) {
    case Kind::couldNotActivate:
        return "Could not bring " + app + " to the front to type into it.";
    case Kind::personBusy:
        return "Not typed: the person is using the screen, and " + app
               + " takes typing only in front. Nothing was done; try again in a moment.";
    case Kind::noTargetApp:
        return "There is no app to type into. Click into a text field first.";
    case Kind::notTrusted:
        return "Orvane needs Accessibility permission to type into other apps.";
    case Kind::clipboardChanged:
        return "The clipboard changed while typing, so nothing was pasted. Try again.";
    case Kind::nothingToType:
        return "There is no text to type, only line breaks.";
    case Kind::disturbed:
        return "The person went on using the screen while Orvane typed into " + app
               + ", so the text may be incomplete. Look at the field before anything else.";
    case Kind::wouldRun:
        return "Not typed: " + app
               + " is a terminal, where a line break runs what stands before it. Give one line; the person "
                 "runs it.";
    case Kind::noField:
        return "Not typed: no text field of " + app
               + " has the keyboard. Call look_at_screen, then write into a field with fill.";
    case Kind::noKeyboard:
        return "Not typed: " + app + " takes text only from the keyboard. " + reason;
    }
    return {};
}

// The position of the enumerator goes to `Error` as a number: `couldNotActivate` is 0,
// `personBusy` is 1. A new kind in the middle of the list shifts the numbers behind it.
TextInserter::Failure::Failure(Kind kind, const QString& app, const QString& reason)
    : Error("typing", int(kind), sentence(kind, app, reason)), kind(kind) {}

namespace {

QString nameOf(const App& app) { return app.name.isEmpty() ? "the app" : app.name; }

// Turns all line breaks into line feeds, because a bare carriage return is the key that sends.
QString withLineFeeds(QString text) {
    // The pair "\r\n" must stand first, so that it becomes one line feed: "a\r\nb" gives "a\nb".
    // With the single characters alone, the result would have an empty line in between.
    static const QRegularExpression breaks("\r\n|[\r\v\f\u0085\u2028\u2029]");
    return text.replace(breaks, "\n");
}

// Knows line feeds only, so `withLineFeeds` has to run first. "\n\na\nb\n" gives "a\nb"; a text of
// nothing but breaks gives an empty one, which `insert` refuses.
QString withoutOuterBreaks(QString text) {
    while (text.startsWith('\n')) text.remove(0, 1);
    while (text.endsWith('\n')) text.chop(1);
    return text;
}

// Both sides are composed, and the breaks of the shown text are unified, because an app may report
// the same text in another form. An empty text is refused explicitly, since every string contains
// it.
bool holds(const QString& shown, const QString& text) {
    return !text.isEmpty() && withLineFeeds(Text::composed(shown)).contains(Text::composed(text));
}

// Keeps a text on the clipboard while it lives. Then restores the old contents, unless somebody has changed the clipboard.
class BorrowedClipboard {
public:
    BorrowedClipboard(Clipboard& clipboard, ClipboardForms before, const QString& text)
        : m_clipboard(clipboard), m_before(std::move(before)) {
        m_clipboard.setForms(passingText(text));
        // Read after our own write, so that this write does not look like somebody else's change.
        m_ours = m_clipboard.changeCount();
    }
    ~BorrowedClipboard() {
        if (isOurs()) m_clipboard.setForms(m_before);
    }
    BorrowedClipboard(const BorrowedClipboard&) = delete;

    bool isOurs() const { return m_clipboard.changeCount() == m_ours; }

private:
    Clipboard& m_clipboard;
    ClipboardForms m_before;
    // The clipboard's count right after our write. Any other count means that somebody has written
    // since.
    int m_ours = 0;
};

} // namespace

// Fills each piece with whole graphemes until the next one would exceed the limit. With a limit of
// 16, a piece of 15 units followed by an emoji of 2 would reach 17, so the emoji opens the next
// piece. An empty text gives no pieces.
std::vector<QString> TextInserter::utf16SafeChunks(const QString& text, int mostUnits) {
    auto limit = std::clamp(mostUnits, 1, 20);
    std::vector<QString> chunks;
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, text);
    for (qsizetype start = 0; start < text.size();) {
        auto end = characters.toNextBoundary();
        // The finder answers -1 when it has no further boundary. Taking the rest of the text then
        // lets the loop end.
        if (end < 0) end = text.size();
        auto character = text.mid(start, end - start);
        if (chunks.empty() || chunks.back().size() + character.size() > limit) chunks.push_back({});
        chunks.back() += character;
        start = end;
    }
    return chunks;
}

// ---- The field

Task<TextInserter::Field> TextInserter::focusedField(App app) const {
    // Without a focused element, or if it cannot be read, all flags stay false and `before` stays
    // empty. Callers therefore treat an unknown field as an ordinary one.
    auto handle = co_await m_computer.accessibility.focused(app.pid);
    Field field{.handle = handle, .before = {}};
    if (handle) {
        auto facts = co_await m_computer.accessibility.read(*handle);
        if (facts) field.before = facts->value;
        field.isTerminal = facts && facts->subrole == Subrole::terminal;
        field.isArea = facts && facts->role == Role::textArea;
        // An incrementor is never counted as a control, so `write` does not refuse it with
        // `noField`.
        field.isControl = facts && ElementRoles::acts(facts->role) && facts->role != Role::incrementor;
        // The flag and `before` survive the loss of the handle below. So `pasteOrType` can still
        // choose keys for a display, while `look` has nothing to read and answers `unknown`.
        field.isDisplay = facts && ElementRoles::text.contains(facts->role);
    }
    // What it shows proves nothing of what was typed.
    if (field.isDisplay) field.handle.reset();
    co_return field;
}

// Also gives the value of a display, because `focusedField` drops only its handle. Empty if
// nothing has the focus or no value can be read.
Task<std::optional<QString>> TextInserter::focusedValue(App app) const {
    auto field = co_await focusedField(app);
    co_return field.before;
}

// A text that stood there before proves nothing.
Task<TextInserter::Landed> TextInserter::look(Field field, QString text, Duration limit) const {
    // Only the beginning is searched for, so a field that reports a long text in part can still
    // confirm it.
    auto beginning = Text::first(text, 30);
    auto deadline = m_clock.steady() + limit;
    auto landed = Landed::unknown;
    while (field.handle) {
        auto facts = co_await m_computer.accessibility.read(*field.handle);
        if (!facts || !facts->value) {
            landed = Landed::unknown;
        } else if (facts->value == field.before.value_or("")) {
            // The whole value is compared, and an earlier value that could not be read counts as
            // empty.
            landed = Landed::no;
        } else {
            landed = holds(*facts->value, beginning) ? Landed::yes : Landed::changed;
        }
        // The field is read at least once, whatever the limit. `changed` does not end the loop,
        // since the text may still be arriving; it is the answer only if the time runs out in that
        // state.
        if (landed == Landed::yes || m_clock.steady() >= deadline) break;
        co_await m_clock.sleep(50ms);
    }
    co_return landed;
}

// ---- The ways

bool TextInserter::isInFront(const App& app) const { return m_computer.apps.frontmost() == app; }

// Not every terminal lets its window be read.
bool TextInserter::isTerminal(const App& app) const {
    // Finds the app's installed entry by its id and searches that file for the terminal category.
    // An app without an entry, or with an unreadable file, counts as no terminal here, so `insert`
    // also asks the focused field.
    auto installed = m_computer.apps.installed();
    auto entry = std::ranges::find(installed, app.id, &InstalledApp::id);
    return entry != installed.end()
           && Files::read(entry->file).value_or(QByteArray()).contains("TerminalEmulator");
}

Task<TextInserter::Outcome> TextInserter::insert(QString text, std::optional<App> app, Options options,
                                                 RequestScope scope) {
    // The outer breaks are kept in `whole`, because only the field, which is read later, decides
    // whether they may go in.
    auto whole = withLineFeeds(text);
    text = withoutOuterBreaks(whole);
    if (text.isEmpty()) throw Failure(Failure::Kind::nothingToType);
    if (!app) app = m_screen.targetApp(scope);
    if (!app) throw Failure(Failure::Kind::noTargetApp);
    if (m_computer.permissions.status(SystemPermission::accessibility) != Permissions::Status::granted)
        throw Failure(Failure::Kind::notTrusted);
    auto name = nameOf(*app);
    // In a terminal, line breaks and other control characters are keys.
    bool holdsKeys =
        std::ranges::any_of(text, [](QChar one) { return one.category() == QChar::Other_Control; });
    bool intoTerminal = isTerminal(*app);
    // The stripped text is tested: "ls\n" has become "ls" and passes, while "cd a\nls" is refused.
    // A tab is a control character too.
    if (holdsKeys && intoTerminal) throw Failure(Failure::Kind::wouldRun, name);
    auto field = co_await focusedField(*app);
    // Catches a terminal that only its field gives away. Both tests must come before the first
    // attempt to write.
    if (holdsKeys && field.isTerminal) throw Failure(Failure::Kind::wouldRun, name);
    intoTerminal = intoTerminal || field.isTerminal;
    // With `standsAbove`, two line feeds take the place of the outer breaks: "\nHi\n" goes out as
    // "Hi\n\n". Otherwise the outer breaks return only for a text area outside a terminal.
    if (options.standsAbove)
        text += "\n\n";
    else if (field.isArea && !intoTerminal)
        text = whole;
    // Writing directly into the field disturbs nobody, unless the person has another window of the app in front.
    if (field.handle && !intoTerminal && !options.forcePaste
        && m_screen.arbitrator.showsLooked(*app, scope)) {
        bool taken = co_await m_computer.accessibility.insertText(*field.handle, text, scope.stop);
        // Starts as `no`, so that a write the app refuses goes on to the next way. After an
        // accepted write, `changed` and `unknown` end the work unconfirmed.
        auto landed = Landed::no;
        if (taken) landed = co_await look(field, text, 300ms);
        if (landed != Landed::no) co_return Outcome{Route::accessibility, name, landed == Landed::yes};
    }
    // Nothing has been written at this point. Text is never typed in the background, so the
    // outcome names the keys and stays unconfirmed.
    if (options.background && intoTerminal) co_return Outcome{.route = Route::keys, .appName = name};
    if (options.background) co_return co_await pasteOrType(text, *app, options, scope);
    co_return co_await inFront(text, *app, options, intoTerminal, scope);
}

// The app that was in front before has its place back afterwards.
Task<TextInserter::Outcome> TextInserter::inFront(QString text, App app, Options options, bool intoTerminal,
                                                  RequestScope scope) {
    co_await m_screen.activateTarget(scope);
    auto name = nameOf(app);
    auto reason = m_computer.permissions.reason(SystemPermission::inputMonitoring);
    if (!reason.isEmpty()) throw Failure(Failure::Kind::noKeyboard, name, reason);
    auto& arbitrator = m_screen.arbitrator;
    // The person is asked to yield only if the app is already in front. Otherwise
    // `withTemporaryFocus` may still refuse with a `FocusError`, which becomes `personBusy` below.
    bool isFree = !isInFront(app) || arbitrator.canPostGlobalInput();
    if (!isFree) isFree = co_await arbitrator.awaitUserYield(name, "type text", scope);
    if (!isFree) throw Failure(Failure::Kind::disturbed, name);
    // Must be taken before the focus is borrowed; inside `work` the app would already be in front.
    bool comesForward = !isInFront(app);
    // The lambda is no coroutine itself. It passes its captures to `write` by value, so the task
    // does not depend on the lambda staying alive.
    std::function<Task<Outcome>()> work = [=, this] {
        return write(text, app, options, intoTerminal, comesForward, scope);
    };
    std::function<Task<>()> check = [=, this] { return m_screen.requirePage(scope); };
    FocusArbitrator::Borrow borrow{.app = app, .reason = "type text", .check = check};
    try {
        co_return co_await arbitrator.withTemporaryFocus<Outcome>(borrow, work, scope);
    } catch (const UnclearWindow&) {
        throw Failure(Failure::Kind::couldNotActivate, name);
    } catch (const FocusError&) {
        throw Failure(Failure::Kind::personBusy, name);
    }
}

Task<TextInserter::Outcome> TextInserter::write(QString text, App app, Options options, bool intoTerminal,
                                                bool cameForward, RequestScope scope) {
    // Wait until the app knows that it has the keyboard.
    if (cameForward) co_await m_clock.sleep(150ms, scope.stop);
    // Read anew, because the focus may lie elsewhere once the app has come forward.
    auto field = co_await focusedField(app);
    if (field.isControl) throw Failure(Failure::Kind::noField, app.name);
    if (intoTerminal) co_return co_await typed(text, app, scope);
    co_return co_await pasteOrType(text, app, options, scope);
}

Task<TextInserter::Outcome> TextInserter::pasteOrType(QString text, App app, Options options,
                                                      RequestScope scope) {
    auto name = nameOf(app);
    // This is the state right before the paste, against which `look` will compare.
    auto field = co_await focusedField(app);
    // A calculator that has "12+30" pasted takes the digits only.
    if (field.isDisplay && !options.background) co_return co_await typed(text, app, scope);
    auto before = co_await m_computer.clipboard.forms();
    // The last chance to stop before the clipboard is touched.
    throwIfStopped(scope.stop);
    // The clipboard could not be restored after a paste.
    if (!before && options.background) co_return Outcome{.route = Route::keys, .appName = name};
    if (!before) co_return co_await typed(text, app, scope);
    auto landed = co_await paste(text, app, field, *before, !options.background, scope);
    // Some fields report only a part of their text. It must not be written twice.
    if (options.background || options.standsAbove || landed != Landed::no)
        co_return Outcome{Route::paste, name, landed == Landed::yes};
    // Another field had the keyboard than the app said, and now has the text.
    auto now = co_await focusedField(app);
    // An unreadable value counts as empty and does not match. The outcome stays unconfirmed, since
    // that field's earlier text is not known.
    if (now.handle != field.handle && holds(now.before.value_or(""), Text::first(text, 30)))
        co_return Outcome{.route = Route::paste, .appName = name};
    // A busy app may have pasted late. Typing must replace that text, not follow it.
    if (options.replacesAll && (!isInFront(app) || !m_screen.pointer.key(Qt::CTRL | Qt::Key_A, scope, app)))
        throw Failure(Failure::Kind::disturbed, name);
    co_return co_await typed(text, app, scope);
}

// The field is read before the first key, for comparison. `type` throws if it is cut short, so
// `look` runs only after the whole text went out. `changed` and `unknown` set neither flag of the
// outcome.
Task<TextInserter::Outcome> TextInserter::typed(QString text, App app, RequestScope scope) {
    auto field = co_await focusedField(app);
    co_await type(text, app, scope);
    auto landed = co_await look(field, text, 300ms);
    auto name = nameOf(app);
    co_return Outcome{Route::keys, name, landed == Landed::yes, landed == Landed::no};
}

Task<TextInserter::Landed> TextInserter::paste(QString text, App app, Field field, ClipboardForms before,
                                               bool inFront, RequestScope scope) {
    // Lives until the end of the coroutine, so each return and each exception below puts the old
    // contents back.
    BorrowedClipboard borrowed(m_computer.clipboard, std::move(before), text);
    // Gives other programs a moment to react to the new contents. If one of them writes too,
    // pasting would insert its text, so the check follows.
    co_await m_clock.sleep(30ms, scope.stop);
    if (!borrowed.isOurs()) throw Failure(Failure::Kind::clipboardChanged);
    auto name = nameOf(app);
    // The person may have gone to another app, which would get the paste.
    if (inFront && !isInFront(app)) throw Failure(Failure::Kind::personBusy, name);
    if (!m_screen.pointer.key(Qt::CTRL | Qt::Key_V, scope, app)) {
        // Some apps get no keys in the background. They come forward next.
        if (!inFront) co_return Landed::no;
        throw Failure(Failure::Kind::couldNotActivate, name);
    }
    // From now on the app may ask for the text at any time, even after a stop, so it stays on the clipboard.
    Duration limit = scope.stop.stop_requested() ? 300ms : 1500ms;
    auto landed = co_await look(field, text, limit);
    // Waits even after a confirmed paste, and without the stop token, while `borrowed` still holds
    // the text. The stop is honoured only after this.
    co_await m_clock.sleep(150ms);
    throwIfStopped(scope.stop);
    co_return landed;
}

Task<> TextInserter::type(QString text, App app, RequestScope scope) {
    auto name = nameOf(app);
    // Asked again before each break and each piece. Once the person takes over, no further piece
    // is begun.
    auto mayGoOn = [&] {
        return isInFront(app) && m_screen.arbitrator.showsLooked(app, scope)
               && m_screen.arbitrator.canPostGlobalInput();
    };
    // Composed before it is cut, so that the pieces are measured in the form in which they are
    // typed.
    auto lines = Text::composed(text).split('\n');
    for (qsizetype i = 0; i < lines.size(); ++i) {
        // With Shift, because Return alone sends in many apps.
        if (i > 0) {
            if (!mayGoOn() || !m_screen.pointer.key(Qt::SHIFT | Qt::Key_Return, scope, app))
                throw Failure(Failure::Kind::disturbed, name);
            co_await m_clock.sleep(20ms, scope.stop);
        }
        // An empty line has no pieces: "a\n\nb" becomes "a", Shift+Return twice, then "b".
        for (const auto& chunk : utf16SafeChunks(lines[i], 16)) {
            bool typed = false;
            if (mayGoOn()) typed = co_await m_computer.input.type(chunk, {}, scope.stop);
            // Covers both a lost focus and a refused input. Pieces typed earlier stay in the
            // field.
            if (!typed) throw Failure(Failure::Kind::disturbed, name);
        }
    }
}

} // namespace orvane
