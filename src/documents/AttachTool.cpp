/*
 * Puts a file of the person's into the email or message being written, by working the app's own
 * attach button and file dialog. The tool first runs prepare(), which works out whether the person
 * must agree, then perform(), which finds the file and the button, opens the dialog, chooses the
 * file and watches the window until it shows. Each of the two makes its own Attaching, so what
 * must outlast one call lies in the request's parts: the files picked, those not yet seen in the
 * window, and the letter with its attached files and a refusal by the person.
 */
#include "documents/AttachTool.h"

#include "base/Text.h"
#include "formats/FileKind.h"
#include "foundation/OrvaneLog.h"
#include "platform/Accessibility.h"
#include "platform/Windows.h"
#include "request/PersonNames.h"
#include "request/RequestWords.h"
#include "request/Understanding.h"
#include "screen/AttachControl.h"
#include "screen/OwnEmail.h"
#include "screen/ScreenChecks.h"
#include "screen/WindowText.h"
#include "tools/Leaving.h"
#include "tools/StepTexts.h"
#include "tools/With.h"

#include <QFileInfo>
#include <QLocale>

#include <algorithm>

namespace orvane {

using AttachTool::Services;
using Element = ScreenSnapshot::Element;
using Candidate = FileFinder::Candidate;
using Wanted = AttachControl::Wanted;

namespace {

QString quoted(const QString& name) { return "\"" + name + "\""; }

// Tells the model why the file was not attached.
struct Refusal : Error {
    // The text reaches the model as it stands, through perform() or prepare(), so it says what did
    // not happen and what to do next.
    explicit Refusal(const QString& text) : Error("attaching", 0, text) {}
};

// Files that a dialog has taken and no look has shown yet, with how often the window showed each name before.
struct UnseenFiles {
    // Keyed by the full path, since two files may share a name. An entry goes once the name shows
    // more often than it did before; until then alreadyAttached() looks for it on the next call.
    std::map<QString, int> timesBefore;
};

// One object serves one call of question() or run(). The steps hand their results on through the
// fields, so their order matters: control() needs m_app and m_file, work() needs m_control too,
// and click(), press() and menuItem() need what work() sets.
class Attaching {
public:
    Attaching(Services services, RequestScope scope)
        : m_services(services), m_screen(services.dialog.screen), m_scope(std::move(scope)) {}

    Task<ToolResult> run(QString name, std::optional<int> number, std::optional<QString> approved);
    // The question for the person, with the exact file and where it goes. Empty when there is nothing to ask.
    Task<QString> question(QString name);

private:
    // ---- Which file
    Task<std::vector<Candidate>> find(QString name);
    Task<std::optional<Candidate>> alreadyAttached(std::vector<Candidate> found);
    Task<Candidate> choose(QString name, std::vector<Candidate> found);

    // ---- Which button
    Task<Element> control(std::optional<int> number);
    OwnEmail::Wanted letter() const;

    // ---- Through the dialog
    Task<> putIn();
    Task<> work();
    Task<> openDialog();
    // Both tell whether that opens the dialog.
    Task<bool> click(Element element, Duration limit);
    Task<bool> press(Element element, Duration limit);
    Task<std::optional<Element>> menuItem();
    Task<bool> shows();

    // A stop of the request reaches this wait, unlike the plain sleep in putIn(), which has to go
    // on after one.
    Task<> pause(Duration time) { return m_services.dialog.clock.sleep(time, m_scope.stop); }
    ScreenTask& task() { return m_scope->part<ScreenTask>(); }

    Services m_services;
    ScreenSession& m_screen;
    RequestScope m_scope;
    // Set by question() and run(). The steps behind them read it without a test, so both leave
    // early when there is no app.
    std::optional<App> m_app;
    Candidate m_file;
    // Found before the person may be asked to choose a file, so it can be out of date by the time
    // it is clicked; work() replaces it from a fresh look.
    std::optional<Element> m_control;
    // Empty until work() is about to open the dialog.
    std::optional<FileDialog> m_dialog;
    // The window right before the dialog was opened.
    SnapshotPointer m_before;
    // Set just before the first click or press, and so only after m_dialog exists. putIn() relies
    // on that when it closes the dialog after a failure.
    bool m_wasPressed = false;
};

// ---- Which file

Task<std::vector<Candidate>> Attaching::find(QString name) {
    // The name is tried as given, then without its ending: "report.pdf" is searched again as
    // "report". What follows the last dot counts as an ending only up to 5 characters, so
    // "notes.january" is not cut.
    auto& finder = m_services.finder;
    auto found = co_await finder.find(name, FileFinder::Match::exact, m_scope.stop);
    auto ending = name.section('.', -1);
    bool hasEnding = name.contains('.') && !ending.isEmpty() && ending.size() <= 5;
    if (found.empty() && hasEnding) {
        auto bare = name.chopped(ending.size() + 1);
        found = co_await finder.find(bare, FileFinder::Match::exact, m_scope.stop);
    }
    if (!found.empty()) co_return found;
    throw Refusal(finder.nothingFound(name) + " Ask the person where it is or what it is called.");
}

Task<std::optional<Candidate>> Attaching::alreadyAttached(std::vector<Candidate> found) {
    // A file chosen in an earlier call may have turned up in the window since. Counts are compared
    // because the name may have stood there for another reason: shown once before and twice now,
    // it is attached; still once, it is not.
    auto& unseen = m_scope->part<UnseenFiles>().timesBefore;
    for (const auto& file : found) {
        auto before = unseen.find(file.path);
        if (before == unseen.end()) continue;
        auto look = co_await m_screen.look(m_scope);
        if (ComposeReader::timesShown(file.name(), *look) <= before->second) continue;
        task().letter.attached[file.name()] = file.path;
        unseen.erase(before);
    }
    for (const auto& file : found) {
        // Name and path must both fit: a file of the same name from another folder is not the one
        // on the email.
        auto attached = task().letter.attached.find(file.name());
        if (attached != task().letter.attached.end() && attached->second == file.path) co_return file;
    }
    co_return std::nullopt;
}

Task<Candidate> Attaching::choose(QString name, std::vector<Candidate> found) {
    if (found.size() == 1) co_return found.front();
    // question() notes its choice here, so run() does not ask the person a second time for the
    // same file.
    const auto& picked = m_scope->part<PickedFiles>().paths;
    for (const auto& file : found) {
        if (picked.contains(file.path)) co_return file;
    }
    auto count = QString::number(found.size());
    OrvaneLog::automation.info("[Attach] " + count + " files fit " + quoted(personal(name))
                               + " — asking which.");
    // Throws when the request is stopped: that is no refusal.
    auto answer = co_await m_services.choice.ask(name, "", found, m_scope);
    if (answer.chosen) co_return *answer.chosen;
    if (answer.unavailable) {
        std::vector<QString> names;
        for (const auto& file : found) names.push_back(file.name());
        throw Refusal("Not attached: " + count + " files fit " + quoted(name)
                      + " and there is no screen to ask on: " + Text::joined(names, "; ") + ".");
    }
    // Holds for the rest of the request: run() refuses at once from now on, and question() has
    // nothing more to ask.
    task().letter.refusedToAttach = true;
    throw Refusal("Not attached: the person cancelled the choice of " + count
                  + " files. Do not attach anything, do not ask again and do not send; tell them nothing was "
                    "attached or sent.");
}

// ---- Which button

// `number` is the model's name for the element.
void refuseOthers(const Element& element, int number) {
    auto verdict = judge(element.label(), element.role);
    auto name = "[" + QString::number(number) + "]";
    const QString how = "; it does not attach. Give the attach (paperclip) button, or leave element out.";
    // Comes before the exception for photo buttons, so that one which removes a photo is refused
    // too.
    if (verdict.effect == Effect::remove) throw Refusal(name + " deletes or takes something back" + how);
    if (AttachControl::isForPhotos(element)) return;
    if (verdict.acts()) throw Refusal(name + " sends" + how);
}

Task<Element> Attaching::control(std::optional<int> number) {
    // The number comes from the model and may fit no element; then the button is searched for as
    // if none had been given. The element is copied, so it does not hang on the task's list during
    // the looks awaited below.
    const auto* shown = number ? task().element(*number) : nullptr;
    auto named = shown ? std::optional(*shown) : std::nullopt;
    if (named) refuseOthers(*named, *number);
    SnapshotPointer look;
    try {
        look = co_await m_screen.look(m_scope, ScreenSession::WebContent::awaited);
    } catch (const ScreenFailure&) {
        throw Refusal("Could not look at " + (m_app->name.isEmpty() ? "the app" : m_app->name) + ".");
    }
    auto wanted = AttachControl::isPicture(m_file.name()) ? Wanted::picture : Wanted::file;
    auto areas = ComposeReader::areas(*look);
    bool hasEmail =
        std::ranges::any_of(areas, [&](const auto& area) { return ComposeReader::isEmail(area, *look); });
    // The model's button is taken directly only where no email is being written. With an email in
    // the window, it could belong to the wrong one.
    if (named && !hasEmail) co_return *named;
    const auto* found = AttachControl::find(*look, task(), wanted);
    // Three ways lead on from here. An email in the window goes through OwnEmail, even if a button
    // was found. Without one, a button found in the current message is used as it is. With neither
    // a button nor a message being written, OwnEmail is to open an email first.
    if (hasEmail || (!found && !AttachControl::currentCompose(*look, task()))) {
        // Never attach to an email that the person is writing to somebody else.
        OwnEmail own(m_services.dialog.clock, m_screen);
        look = co_await own.open(letter(), m_scope);
        // Searched again, because the earlier result belongs to the look that was just replaced.
        // The model's button serves as a last resort, and only if the email could be opened.
        found = look ? AttachControl::find(*look, task(), wanted) : nullptr;
        if (look && !found && named) co_return *named;
    }
    if (found) co_return *found;
    throw Refusal("No attach button can be seen, and no new email could be opened. Open the email "
                  "(look_at_screen, click Compose or New message), then attach_file.");
}

// What the request says about the email to which the file belongs.
OwnEmail::Wanted Attaching::letter() const {
    const auto& context = m_scope->context;
    const auto& understanding = m_scope->part<Understanding>();
    OwnEmail::Wanted letter{.addresses = RequestWords::emails(context.currentWords()),
                            .isThere = !understanding.writesForPerson};
    for (const auto& name : context.named) {
        // Of an address only the part before the @ is used, cut into the words of a name.
        for (const auto& word : PersonNames::personWords(name.section('@', 0, 0)))
            letter.readers.insert(word);
    }
    return letter;
}

// ---- Through the dialog

// Clicks if possible: after a press, some apps report nothing about their windows until the dialog has closed.
Task<bool> Attaching::click(Element element, Duration limit) {
    if (!element.frame || element.frame->isEmpty()) co_return false;
    // Noted before the click, since a stop or an error right after it may leave a dialog that has
    // yet to appear.
    m_wasPressed = true;
    if (!m_screen.pointer.click(element.frame->center(), m_scope)) co_return false;
    bool isOpen = co_await m_dialog->opens(limit);
    if (isOpen) co_return true;
    // Another click would open a second dialog behind this one.
    bool isUnreadable = co_await m_dialog->isUnreadable();
    if (!isUnreadable) co_return false;
    throw Refusal("NOT ATTACHED: the file dialog of " + (m_app->name.isEmpty() ? "the app" : m_app->name)
                  + " tells nothing of itself, so no file can be chosen in it. It was closed. Tell the "
                    "person to attach "
                  + quoted(m_file.name()) + " themselves.");
}

// Goes through the element's accessibility node, so it also works for one without a frame, which
// click() turns down.
Task<bool> Attaching::press(Element element, Duration limit) {
    m_wasPressed = true;
    bool pressed = co_await element.node.press(m_scope.stop);
    if (!pressed) co_return false;
    co_return co_await m_dialog->opens(limit);
}

// The item to choose when the button opened a menu instead of the dialog.
Task<std::optional<Element>> Attaching::menuItem() {
    static const Phrases leads{
        "choose file",   "choose files", "select file", "from computer",       "upload from computer",
        "browse",        "chọn file",    "chọn tệp",    "tải lên từ máy tính", "từ máy tính",
        "duyệt",         "chọn ảnh",     "chọn hình",   "choose photo",        "from device",
        "photo or video"};
    static const Phrases folders{"folder", "thư mục"};
    SnapshotPointer look;
    try {
        look = co_await m_screen.look(m_scope);
    } catch (const ScreenFailure&) {
        co_return std::nullopt;
    }
    for (const auto& one : look->elements) {
        auto label = one.label();
        // An element that was already in m_before is passed over: only what appeared since the
        // click can be an item of its menu.
        if (!leads.isIn(label) || folders.isIn(label) || ScreenChecks::redrawn(one, *m_before)) continue;
        auto verdict = judge(label, one.role);
        bool sends = verdict.sends() && !AttachControl::isForPhotos(one);
        if (!sends && verdict.effect != Effect::remove) co_return one;
    }
    co_return std::nullopt;
}

Task<> Attaching::openDialog() {
    auto control = *m_control;
    // Tries the gentlest way first. The waits add up to 7.5 seconds for the button, 2.5 each for
    // the click, the longer wait and the press, and to 6 more for a menu item, 4 for its click and
    // 2 for its press.
    bool isOpen = co_await click(control, 2500ms);
    if (isOpen) co_return;
    // Looked for before the button is touched again: an open menu needs one of its items chosen,
    // not another press.
    auto item = co_await menuItem();
    if (!item) {
        // A desktop service may still be starting. Pressing the button again now would open two dialogs.
        isOpen = co_await m_dialog->opens(2500ms);
        if (!isOpen) isOpen = co_await press(control, 2500ms);
        if (isOpen) co_return;
        item = co_await menuItem();
    }
    if (item) {
        OrvaneLog::automation.info("[Attach] A menu came first; choosing " + quoted(personal(item->label()))
                                   + ".");
        isOpen = co_await click(*item, 4s);
        if (!isOpen) isOpen = co_await press(*item, 2s);
        if (isOpen) co_return;
    }
    throw Refusal("Clicked [" + QString::number(control.index) + "] " + quoted(control.label())
                  + " but no file dialog opened. Look again and use the attach (paperclip) button.");
}

// Needs the app in front.
Task<> Attaching::work() {
    // The person may have moved the file while they chose.
    if (!QFileInfo::exists(m_file.path)) {
        throw Refusal("NOT ATTACHED: " + quoted(m_file.name())
                      + " is no longer where it was found. Ask the person where it is now.");
    }
    // The window, or the permission to use the screen, may have changed while the person chose.
    try {
        m_before = co_await m_screen.look(m_scope);
    } catch (const ScreenFailure& failure) {
        throw Refusal("NOT ATTACHED: " + failure.description);
    }
    // The button must still be there under the same label. The new element is kept because click()
    // aims at the middle of its frame, which may have moved.
    const auto* now = ScreenChecks::redrawn(*m_control, *m_before);
    if (!now || now->label() != m_control->label())
        throw Refusal("NOT ATTACHED: the attach button left the window. Look again, then attach_file.");
    m_control = *now;
    // Has to exist before openDialog(), whose clicks and presses wait on it.
    m_dialog.emplace(m_services.dialog, *m_app, m_scope);
    co_await openDialog();
    // Gives a text only when the file could not be chosen.
    auto problem = co_await m_dialog->choose(m_file.path);
    if (problem) throw Refusal(*problem);
}

Task<> Attaching::putIn() {
    // The failure is kept and thrown again at the end, because C++ allows no co_await inside a
    // catch block and closing the dialog needs one.
    std::exception_ptr failure;
    try {
        co_await work();
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure) co_return;
    // Leave no dialog open. After a stop it may still appear.
    int tests = !m_wasPressed ? 0 : m_scope.stop.stop_requested() ? 5 : 1;
    for (int test = 0; test < tests; ++test) {
        bool wasOpen = co_await m_dialog->close();
        if (wasOpen) break;
        // Takes no stop token: the request may already be stopped, and the wait must still last.
        co_await m_services.dialog.clock.sleep(300ms);
    }
    std::rethrow_exception(failure);
}

Task<bool> Attaching::shows() {
    auto name = m_file.name();
    auto before = ComposeReader::timesShown(name, *m_before);
    // Up to 20 looks, 750 ms apart, give a slow upload about 15 seconds. A look that fails uses up
    // its turn but does not end the wait.
    for (int pass = 0; pass < 20; ++pass) {
        co_await pause(750ms);
        SnapshotPointer look;
        try {
            look = co_await m_screen.look(m_scope);
        } catch (const ScreenFailure&) {
            continue;
        }
        if (ComposeReader::timesShown(name, *look) > before) co_return true;
        // A picture placed in the text may show without its file name, so a new picture counts as
        // well.
        if (AttachControl::isPicture(name) && AttachControl::showsNewPicture(*look, *m_before))
            co_return true;
    }
    co_return false;
}

// ---- The whole way

Task<QString> Attaching::question(QString name) {
    m_app = m_screen.targetApp(m_scope);
    // Where run() would refuse anyway, for want of an app or after a refusal, the person is not
    // bothered with a question.
    bool isNamed = FileNames::namedByPerson(name, m_scope->context.said());
    const auto& understanding = m_scope->part<Understanding>();
    bool isToGo = std::ranges::any_of(understanding.files, [&](const Understanding::FileUse& file) {
        return (file.attach || understanding.send) && FileNames::namedByPerson(name, {file.name});
    });
    // "The photo of my door" is not "door.txt".
    auto kinds = FileNames::query(name).kinds;
    if (!m_app || !isNamed || (isToGo && kinds.empty()) || task().letter.refusedToAttach) co_return QString();
    auto look = co_await m_screen.look(m_scope);
    // Asked first with the bare name, which spares the search and the choice of a file when
    // nothing needs agreement. The question that is returned names the exact path.
    if (Leaving::questionForFile(look->site(), m_app->name, name, m_scope).isEmpty()) co_return QString();
    auto found = co_await find(name);
    auto file = co_await choose(name, found);
    // Kept for run(), whose choose() then takes this very file.
    m_scope->part<PickedFiles>().paths.insert(file.path);
    // The request itself asked for this file to go, and the file found is of the kind that was
    // named, so no further agreement is needed.
    if (isToGo && kinds.contains(FileKind::ending(file.path))) co_return QString();
    co_return Leaving::questionForFile(look->site(), m_app->name, file.path, m_scope);
}

Task<ToolResult> Attaching::run(QString name, std::optional<int> number, std::optional<QString> approved) {
    if (task().letter.refusedToAttach) {
        throw Refusal("Not attached: the person already said no to attaching a file in this request. Do not "
                      "ask again; tell them nothing was attached or sent.");
    }
    const auto& said = m_scope->context.said();
    // Tested only when there are words of the person to compare with.
    if (!said.empty() && !FileNames::namedByPerson(name, said)) {
        throw Refusal("Not attached: " + quoted(name)
                      + " is not a file the person named. Use the words they used for the file.");
    }
    auto found = co_await find(name);
    // Comes before any look for a button, so that a repeated call after "does not show yet" does
    // not attach the file twice.
    auto attached = co_await alreadyAttached(found);
    if (attached) {
        co_return ToolResult::ok("ATTACHED " + quoted(attached->name())
                                 + " — it is already on the email; nothing more to attach.");
    }
    m_app = m_screen.targetApp(m_scope);
    if (!m_app) throw Refusal("No app to attach in.");
    // An open file dialog may be the person's own.
    FileDialog other(m_services.dialog, *m_app, m_scope);
    // From here on, a dialog that appears counts as opened by this call, and putIn() may close it
    // after a failure.
    bool isBusy = co_await other.isOpen();
    if (isBusy) {
        throw Refusal("NOT ATTACHED: a file dialog is open already. press_key escape to close it, then call "
                      "attach_file again.");
    }
    // For now just the first that fits: control() needs a name to tell a picture from another
    // file. The person is asked only once a button is known, so they do not choose in vain.
    m_file = found.front();
    m_control = co_await control(number);
    m_file = co_await choose(name, found);
    if (approved) {
        // The question is built anew from the present site, app and file, and must come out word
        // for word as the one agreed to.
        auto now = co_await question(name);
        if (now != *approved)
            throw Refusal(
                "NOT ATTACHED: the window changed after the person agreed. Call attach_file again.");
    }

    // Follows all questions to the person, since work() needs the app in front and a question on
    // screen may have changed that.
    co_await m_screen.activateTarget(m_scope);
    FocusArbitrator::Borrow borrow{.app = *m_app, .reason = "attach file " + m_file.name()};
    std::function<Task<>()> work = [this] { return putIn(); };
    co_await m_screen.arbitrator.withTemporaryFocus<void>(borrow, work, m_scope);
    OrvaneLog::automation.info("[Attach] " + personal(m_file.name()) + " chosen in the file dialog.");

    auto& unseen = m_scope->part<UnseenFiles>().timesBefore;
    // Noted before the wait, so that the file is still recognised on a later call if shows() is
    // broken off or sees nothing.
    unseen[m_file.path] = ComposeReader::timesShown(m_file.name(), *m_before);
    bool isShown = co_await shows();
    auto text = "Chose " + quoted(m_file.name())
                + " in the file dialog, but its name does not show in the email yet. Look again before "
                  "propose_send.";
    if (isShown) {
        unseen.erase(m_file.path);
        task().letter.attached[m_file.name()] = m_file.path;
        text = "ATTACHED " + quoted(m_file.name()) + " ("
               + QLocale(QLocale::English).formattedDataSize(m_file.size, 0, QLocale::DataSizeSIFormat)
               + ") — it shows in what is being written.";
    }
    // The result shows the window's text.
    m_scope->context.markTainted();
    auto done = ToolResult::ok(text);
    co_return co_await WindowText::after(done, m_screen, m_services.dialog.clock, m_scope);
}

// The file that the request sends, else the first that it names.
QString understoodName(const RequestScope& scope) {
    const auto& understanding = scope->part<Understanding>();
    auto files = understanding.attach();
    if (files.empty()) files = understanding.files;
    return files.empty() ? QString() : files.front().name;
}

Task<ToolResult> perform(Services services, JsonObject arguments, RequestScope scope) {
    auto name = Text::trimmedSpaces(arguments.text("name"));
    if (name.isEmpty()) name = understoodName(scope);
    if (name.isEmpty()) co_return ToolResult::failed("Give the file's name as the person said it.");
    std::optional<int> number;
    // A number outside 0 to 999999 is dropped, which also keeps the cast to int in range; the
    // button is then searched for.
    if (auto given = arguments["element"].intValue(); given && *given >= 0 && *given < 1'000'000)
        number = int(*given);
    // The question to which the person agreed. Left out, run() compares nothing.
    auto approved = arguments["leaves"].stringValue();
    Attaching attaching(services, scope);
    // Only these three become an answer for the model. Anything else, such as a stop of the
    // request, passes on to the caller.
    try {
        co_return co_await attaching.run(name, number, approved);
    } catch (const Refusal& refusal) {
        co_return ToolResult::failed(refusal.description);
    } catch (const FocusError& error) {
        co_return ToolResult::failed(error.description + "\nNothing was done; try again in a moment.");
    } catch (const ScreenFailure& failure) {
        co_return ToolResult::failed("NOT ATTACHED: " + failure.description);
    }
}

Task<Tool::Preparation> prepare(Services services, JsonObject arguments, RequestScope scope) {
    auto name = Text::trimmedSpaces(arguments.text("name"));
    if (name.isEmpty()) name = understoodName(scope);
    QString question;
    try {
        Attaching attaching(services, scope);
        // Without a name there is no question; perform() then answers that the name is missing.
        if (!name.isEmpty()) question = co_await attaching.question(name);
    } catch (const Refusal& refusal) {
        co_return Tool::Preparation::refused(refusal.description);
    } catch (const ScreenFailure&) {
        // `run` fails the same way and tells the model.
    }
    co_return Leaving::prepared(std::move(arguments), question, name);
}

} // namespace

Tool AttachTool::attachFile(Services services) {
    return {
        .name = "attach_file",
        .description = "Attaches a file of the person's to the email or message being written. Give "
                       "the file's name in the person's own words, e.g. \"Resume.pdf\". Orvane finds it in "
                       "their folders, lets them pick on screen when several match, and attaches it with "
                       "the page's attach button (paperclip).",
        .parameters = {{"name",
                        JsonSchema::string("The file as the person named it; the one their request named "
                                           "when left out"),
                        false},
                       {"element",
                        JsonSchema::integer("Number of the attach (paperclip) button from look_at_screen; "
                                            "found by Orvane when left out"),
                        false}},
        .mustAsk = Leaving::mustAsk,
        // Enough for a new message, the dialog and a slow upload. The person's own time does not count.
        .timeout = 120s,
        .prepare = with(services, prepare),
        .preparedKeys = Leaving::preparedKeys,
        .run = with(services, perform),
        .nature = {.needs = {Need::files, Need::letter},
                   .title = L10n::Key::stepAttach,
                   .titleDetail = StepTexts::name,
                   .doing = L10n::Key::attachingFile}};
}

} // namespace orvane
