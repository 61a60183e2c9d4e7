/*
 * Recognises file dialogs in screen snapshots, and works one on behalf of an app: it enters a
 * path, confirms it and reports whether the dialog went away. The steps find the dialog anew
 * through look(), which also sets m_pid, the process that must be in front before press() sends a
 * key. An object has to exist before the dialog opens, because only windows missing from m_known
 * count as new. choose() runs write(), which leaves the path's field in m_field, and then
 * confirm(), which may turn to walk() or to the Return key. For saving, takesOnlyNames() comes
 * first, since it makes look() accept a file manager's save window.
 */
#include "screen/FileDialog.h"

#include "base/Text.h"
#include "platform/Accessibility.h"
#include "platform/Windows.h"
#include "screen/Judge.h"
#include "screen/ScreenChecks.h"

#include <QFileInfo>

#include <algorithm>

namespace orvane {

using Element = ScreenSnapshot::Element;

FileDialog::FileDialog(Services services, App app, RequestScope scope)
    : m_services(services), m_app(std::move(app)), m_scope(std::move(scope)), m_pid(m_app.pid) {
    // Remembers the windows that are open now. A dialog that is already open would count as known,
    // and processes() would then find it only if it belongs to the app or to one of its windows.
    for (const auto& window : m_services.computer.windows.all()) m_known.insert(window.id);
}

// ---- What it is

static bool isCancel(const Element& element) {
    // The tone mark of the Vietnamese word can sit on either vowel, "huỷ" or "hủy", so both
    // spellings are listed.
    static const Phrases labels{"cancel", "huỷ", "hủy", "thôi"};
    return element.role == Role::button && labels.contains(element.label());
}

// True if the identifier contains one of the names, in upper or lower case.
static bool isPanel(const QString& identifier, std::initializer_list<const char*> names) {
    return std::ranges::any_of(
        names, [&](const char* name) { return identifier.contains(name, Qt::CaseInsensitive); });
}

// The identifier of a known panel is proof enough. Without one, three signs must come together: a
// default button, a Cancel button, and a tree or split view to browse in.
bool FileDialog::isFor(const ScreenSnapshot& dialog) {
    static const std::set<Role> browsers{Role::outline, Role::splitGroup};
    // The first element stands for the window itself. An empty snapshot ends here, so front()
    // below has an element to return.
    if (dialog.elements.empty() || dialog.elements.front().subrole != Subrole::dialog) return false;
    if (isPanel(dialog.elements.front().identifier, {"open-panel", "openpanel", "save-panel", "savepanel"}))
        return true;
    auto has = [&](auto test) { return std::ranges::any_of(dialog.elements, test); };
    return has(&ElementFacts::isDefault) && has(isCancel)
           && has([](const Element& one) { return browsers.contains(one.role); });
}

// Labels of buttons that hand over a chosen file. The labels for saving are kept apart in
// isSaving(), because a save dialog must not be given a file to attach.
static const Phrases confirming{"upload",  "open", "choose", "attach",  "select",
                                "tải lên", "mở",   "chọn",   "đính kèm"};

static bool isPanelItself(const Element& one) { return one.identifier == "open-panel"; }

// Many settings dialogs have a tree and a default button too.
static bool takesFile(const ScreenSnapshot& dialog) {
    return std::ranges::any_of(dialog.elements, [](const Element& one) {
        return isPanelItself(one) || (one.role == Role::button && confirming.contains(one.label()));
    });
}

// Stricter than isFor(): a dialog also needs a button that opens or saves. An open panel counts
// wherever it sits in the window, so it may lie inside a window that is no dialog itself.
bool FileDialog::isIn(const ScreenSnapshot& window) {
    return std::ranges::any_of(window.elements, isPanelItself)
           || (isFor(window) && (takesFile(window) || isForSaving(window.elements)));
}

// An entry is whatever in a file dialog is neither a control that acts nor a field, such as the
// row of a file.
bool FileDialog::isEntry(const Element& element, const ScreenSnapshot& window) {
    return !ElementRoles::acts(element.role) && !ElementRoles::editable.contains(element.role)
           && isIn(window);
}

static bool isSaving(const Element& one) {
    static const Phrases labels{"save",      "save as", "save file", "export",
                                "lưu thành", "lưu",     "lưu tệp",   "xuất"};
    auto label = one.label();
    // A default button may match more loosely than the others, through isWrittenIn(), so that a
    // label with more words than the listed ones can still count.
    return one.role == Role::button
           && (labels.contains(label) || (one.isDefault && labels.isWrittenIn(label)));
}

// GNOME's file manager picks files for other apps in a window that is no dialog. Only its button tells it from the windows
// in which people look at their files.
bool FileDialog::isFileManagers(const ScreenSnapshot& window) {
    static const std::set<Role> views{Role::table, Role::outline, Role::list};
    auto has = [&](auto test) { return std::ranges::any_of(window.elements, test); };
    // Real dialogs are left to isFor(). Here a list of some kind and a button to open or save must
    // both be present.
    return !window.elements.empty() && window.elements.front().subrole != Subrole::dialog
           && has([](const Element& one) { return views.contains(one.role); }) && has([](const Element& one) {
                  return one.role == Role::button && (confirming.contains(one.label()) || isSaving(one));
              });
}

// Needs at least one element, because it reads the first one. The callers here pass snapshots that
// isFor() or isFileManagers() has already accepted.
bool FileDialog::isForSaving(std::span<const Element> dialog) {
    return isPanel(dialog.front().identifier, {"save-panel", "savepanel"})
           || std::ranges::any_of(dialog, isSaving);
}

// Null for a save dialog, and null while no suitable button is enabled. open() and
// isChosenOrClosed() rely on the latter to wait until the dialog has accepted a file. The pointer
// leads into the snapshot, so it must not outlive it.
const Element* FileDialog::confirmButton(const ScreenSnapshot& dialog) {
    if (isForSaving(dialog.elements)) return nullptr;
    std::vector<const Element*> buttons;
    for (const auto& one : dialog.elements) {
        // A button whose label judge() counts as an act is left out, even if it is the default
        // one.
        bool mayBePressed =
            one.role == Role::button && one.enabled && !isCancel(one) && !judge(one.label(), one.role).acts();
        if (mayBePressed) buttons.push_back(&one);
    }
    // The default button wins over a label, so a dialog with an unusual word on its button still
    // works. The label decides only if no default button is left among the candidates.
    auto found = std::ranges::find_if(buttons, [](const Element* one) { return one->isDefault; });
    if (found == buttons.end())
        found = std::ranges::find_if(buttons,
                                     [](const Element* one) { return confirming.contains(one->label()); });
    return found == buttons.end() ? nullptr : *found;
}

// ---- Finding it

// Some apps leave their dialogs to a desktop service, so any newer window may be the dialog.
std::vector<int> FileDialog::processes() const {
    std::vector<int> all{m_app.pid};
    auto windows = m_services.computer.windows.all();
    for (const auto& window : windows) {
        auto owner = std::ranges::find(windows, window.owner, &Window::id);
        // A dialog drawn by another process can still name one of the app's windows as its owner.
        // Such a window counts even if it was open before.
        bool isApps = owner != windows.end() && owner->pid == m_app.pid;
        bool mayBeMeant = isApps || !m_known.contains(window.id);
        // Each process is listed once, after the app itself, so look() tries the app's own dialogs
        // first.
        if (mayBeMeant && !std::ranges::count(all, window.pid)) all.push_back(window.pid);
    }
    return all;
}

// Returns the first window that passes as a file dialog, or null. Each call reads the windows
// again, so the result shows the dialog as it is now.
Task<SnapshotPointer> FileDialog::look(std::stop_token stop) {
    auto& port = m_services.computer.accessibility;
    for (int pid : processes()) {
        auto windows = co_await port.windows(pid);
        for (const auto& window : windows) {
            auto facts = co_await port.read(window);
            // In the app's own process only dialogs are looked at. In other processes ordinary
            // windows go on to the next test, because a file manager's picker is no dialog.
            if (!facts || (facts->subrole != Subrole::dialog && pid == m_app.pid)) continue;
            auto tree = co_await port.tree(window, {}, stop);
            auto look = std::make_shared<const ScreenSnapshot>(m_app.name, m_app.id, std::move(tree), port);
            // Any new window may have a list and a button to save.
            bool isPicker =
                pid != m_app.pid && isFileManagers(*look) && (m_saves || !isForSaving(look->elements));
            if (!isFor(*look) && !isPicker) continue;
            // press() and choose() use this process from now on. If a later look finds nothing,
            // the last one found stays.
            m_pid = pid;
            co_return look;
        }
    }
    co_return SnapshotPointer();
}

Task<bool> FileDialog::isOpen() {
    auto dialog = co_await look(m_scope.stop);
    co_return dialog != nullptr;
}

// A save dialog fails here even if it also has a button such as "Open".
Task<bool> FileDialog::asksForFile() {
    auto dialog = co_await look(m_scope.stop);
    co_return dialog && !isForSaving(dialog->elements) && takesFile(*dialog);
}

Task<bool> FileDialog::opens(Duration limit) {
    std::function<Task<bool>()> open = [this] { return isOpen(); };
    co_return co_await ScreenChecks::pollUntil(m_services.clock, limit, 150ms, open, m_scope.stop);
}

// Looks at least once, even with a limit of zero, so closes(0s) simply asks whether the dialog is
// gone now.
Task<bool> FileDialog::closes(Duration limit) {
    auto deadline = m_services.clock.steady() + limit;
    for (;;) {
        bool open = co_await isOpen();
        // A busy app reports no windows at all.
        auto windows = co_await m_services.computer.accessibility.windows(m_app.pid);
        if (!open && !windows.empty()) co_return true;
        if (m_services.clock.steady() >= deadline) co_return false;
        co_await m_services.clock.sleep(150ms, m_scope.stop);
    }
}

// ---- Working it

// Only while the dialog has the keyboard: the person may have gone elsewhere, and Return sends in a chat.
bool FileDialog::press(QKeyCombination key, const RequestScope& scope) {
    // Returns false without sending anything if another process is in front. m_pid must therefore
    // come from a recent look().
    auto front = m_services.computer.apps.frontmost();
    return front && front->pid == m_pid && m_services.screen.pointer.key(key, scope, front);
}

// Puts the focused text field of the dialog into m_field, or leaves it empty. Resetting it first
// keeps a field from an earlier look from passing as the current one.
Task<bool> FileDialog::showsPathField() {
    m_field.reset();
    auto dialog = co_await look(m_scope.stop);
    if (!dialog) co_return false;
    for (const auto& one : dialog->elements) {
        // Search fields, secure fields and fields in web content would take the text but not as a
        // path.
        bool takesPath = ElementRoles::editable.contains(one.role) && one.role != Role::searchField
                         && one.focused && !one.isSecure() && !dialog->hasAncestor(one.index, Role::webArea);
        if (takesPath) m_field = one.node;
    }
    co_return m_field.has_value();
}

// Ctrl+L is pressed only if no field has the focus yet. Some dialogs, such as GTK's, show their
// path field only after that key.
Task<std::optional<UINode>> FileDialog::pathField() {
    bool isShown = co_await showsPathField();
    if (!isShown && press(Qt::CTRL | Qt::Key_L, m_scope)) {
        std::function<Task<bool>()> shows = [this] { return showsPathField(); };
        co_await ScreenChecks::pollUntil(m_services.clock, 2500ms, 150ms, shows, m_scope.stop);
    }
    co_return std::optional<UINode>(m_field);
}

// The dialog may complete the path.
Task<bool> FileDialog::holds(UINode field, QString path) {
    // Gives the dialog time to change the text before it is compared. A path that was completed to
    // something longer counts as not held.
    co_await m_services.clock.sleep(300ms, m_scope.stop);
    auto now = co_await field.read();
    co_return (now && now->value && Text::composed(*now->value) == Text::composed(path));
}

// Replaces the whole text of the field through the keyboard, and succeeds only if the field then
// reads exactly as the path.
Task<bool> FileDialog::paste(UINode field, QString path) {
    co_await field.focus(m_scope.stop);
    // For a combo box, some apps report the box as focused, and not its field.
    auto now = co_await field.read();
    auto front = m_services.computer.apps.frontmost();
    if (!now || !now->focused || !press(Qt::CTRL | Qt::Key_A, m_scope)) co_return false;
    try {
        TextInserter::Options options{.forcePaste = true, .replacesAll = true};
        co_await m_services.inserter.insert(path, front, options, m_scope);
    } catch (const TextInserter::Failure&) {
        co_return false;
    }
    co_return co_await holds(field, path);
}

// Sets the text directly first, which needs no keyboard, and pastes only if the field does not
// keep it. m_field still holds this field afterwards, and open() and confirm() depend on that.
Task<bool> FileDialog::write(QString path) {
    auto field = co_await pathField();
    if (!field) co_return false;
    bool isThere = co_await field->setValue(path, m_scope.stop);
    if (isThere) isThere = co_await holds(*field, path);
    if (!isThere) isThere = co_await paste(*field, path);
    co_return isThere;
}

// ---- LXQt's dialog takes no path, only names in the folder that it shows: this walks there from the root folder

// The buttons of its path, the innermost folder first. The pressed one is shown.
static std::vector<const Element*> pathButtons(const ScreenSnapshot& dialog) {
    std::vector<const Element*> buttons;
    for (const auto& one : dialog.elements) {
        if (one.role == Role::checkBox) buttons.push_back(&one);
    }
    // Other dialogs have check boxes too. Only a row that ends with the root folder "/" is taken
    // for a path.
    bool isPath = !buttons.empty() && buttons.back()->label() == "/";
    return isPath ? buttons : std::vector<const Element*>();
}

// With the buttons "docs", "an", "home", "/" and "an" pressed, the names from there on, put in
// reverse, are "/", "home", "an". That equals the folder {"home", "an"}; "docs" lies deeper and is
// ignored. If no button is pressed, the names stay empty and nothing matches.
static bool showsFolder(const ScreenSnapshot& dialog, const QStringList& folder) {
    auto buttons = pathButtons(dialog);
    auto shown = std::ranges::find(buttons, "1", &ElementFacts::value);
    QStringList names;
    for (; shown != buttons.end(); ++shown) names.prepend((*shown)->label());
    return names == QStringList("/") + folder;
}

// Chooses an entry of the folder, once that is shown, and confirms it.
Task<bool> FileDialog::open(QStringList folder, QString name) {
    auto deadline = m_services.clock.steady() + 4s;
    while (m_services.clock.steady() < deadline) {
        co_await m_services.clock.sleep(150ms, m_scope.stop);
        auto dialog = co_await look(m_scope.stop);
        if (!dialog || !showsFolder(*dialog, folder)) continue;
        // The dialog only looks up what comes from the keyboard, and may still be reading the folder.
        co_await paste(*m_field, name);
        // Looks again, because the paste takes time and the button must belong to the same folder.
        // Without an enabled button the loop pastes the name once more, until the four seconds are
        // over.
        dialog = co_await look(m_scope.stop);
        const auto* button = dialog && showsFolder(*dialog, folder) ? confirmButton(*dialog) : nullptr;
        if (button) co_return co_await button->node.press(m_scope.stop);
    }
    co_return false;
}

// For "/home/an/a.pdf" this opens "home" in the root, "an" in {"home"}, and "a.pdf" in {"home",
// "an"}. The last name is the file, and confirming it should close the dialog.
Task<bool> FileDialog::walk(QString path) {
    auto dialog = co_await look(m_scope.stop);
    auto buttons = dialog ? pathButtons(*dialog) : std::vector<const Element*>();
    if (buttons.empty()) co_return false;
    // The walk has to start at the root, because open() waits until exactly the expected folder is
    // shown.
    if (buttons.back()->value != "1") co_await buttons.back()->node.press(m_scope.stop);
    QStringList folder;
    for (const auto& name : path.split('/', Qt::SkipEmptyParts)) {
        bool isOpen = co_await open(folder, name);
        if (!isOpen) co_return false;
        // Only after the entry was confirmed, so that the next round waits for the dialog to
        // arrive in it.
        folder.append(name);
    }
    co_return co_await closes(4s);
}

// True when the dialog has closed.
Task<bool> FileDialog::confirm(QString path) {
    auto dialog = co_await look(m_scope.stop);
    const auto* button = dialog ? confirmButton(*dialog) : nullptr;
    // A dialog with path buttons but no enabled button to confirm has not accepted the full path,
    // so it is led there name by name.
    if (dialog && !button && !pathButtons(*dialog).empty()) co_return co_await walk(path);
    if (button) {
        co_await button->node.press(m_scope.stop);
        bool closed = co_await closes(2s);
        if (closed) co_return true;
    }
    // No button worked. Return presses the default button, whatever that does, so there must be no other.
    bool isSafe = dialog && std::ranges::none_of(dialog->elements, [&](const Element& one) {
                      // The button tried above may be the default one. Any other default button
                      // rules out Return.
                      return one.isDefault && &one != button;
                  });
    if (!isSafe) co_return co_await closes(0s);
    bool isReady = co_await showsPathField();
    // The dialog may have changed since the path was written, so Return is sent only if the
    // focused field still holds it.
    if (isReady) isReady = co_await holds(*m_field, path);
    if (!isReady || !press(Qt::Key_Return, m_scope)) co_return co_await closes(0s);
    // In a file manager's window, Return only selects the file.
    std::function<Task<bool>()> goesOn = [this] { return isChosenOrClosed(); };
    co_await ScreenChecks::pollUntil(m_services.clock, 4s, 150ms, goesOn, m_scope.stop);
    dialog = co_await look(m_scope.stop);
    // The file is selected by now, which enables the button of a file manager's window. For other
    // dialogs nothing is left to press.
    button = dialog && isFileManagers(*dialog) ? confirmButton(*dialog) : nullptr;
    if (button) co_await button->node.press(m_scope.stop);
    co_return co_await closes(2s);
}

// Ends the wait after Return: either the dialog is gone, or a file manager's window has a button
// ready to confirm.
Task<bool> FileDialog::isChosenOrClosed() {
    auto dialog = co_await look(m_scope.stop);
    co_return !dialog || (isFileManagers(*dialog) && confirmButton(*dialog));
}

// Returns nothing on success, and otherwise a message for the model. Each failure closes the
// dialog before it returns, so that it does not stay in the person's way.
Task<std::optional<QString>> FileDialog::choose(QString path) {
    // Wait until the arbitrator has seen the person's latest keys.
    co_await m_services.clock.sleep(50ms, m_scope.stop);
    // In front, the dialog would take what the person types.
    if (!m_services.screen.arbitrator.canPostGlobalInput()) {
        co_await close();
        co_return "NOT ATTACHED: the person went on using the screen, so the file dialog was closed. Try "
                  "again in a moment.";
    }
    // Some window managers do not give a new window the keyboard.
    for (const auto& window : m_services.computer.windows.all()) {
        // m_pid may be the app itself, so its older windows are left alone and only the new ones
        // are brought forward.
        if (window.pid == m_pid && !m_known.contains(window.id))
            m_services.computer.windows.activate(window.id);
    }
    co_await m_services.clock.sleep(400ms, m_scope.stop);
    // Looks again after the windows were activated, and refuses a save dialog before any path is
    // written into it.
    auto dialog = co_await look(m_scope.stop);
    if (dialog && isForSaving(dialog->elements)) {
        co_await close();
        co_return "NOT ATTACHED: that opened a dialog for saving a file, not for choosing one. It was "
                  "closed. Use the attach (paperclip) button.";
    }
    bool written = co_await write(path);
    if (!written) {
        co_await close();
        co_return "NOT ATTACHED: the file dialog did not take the file's path, so nothing was typed. Try "
                  "attach_file again.";
    }
    // GTK's dialog closes even if no file has that name.
    if (!QFileInfo::exists(path)) {
        co_await close();
        co_return "NOT ATTACHED: " + path.section('/', -1)
            + " is no longer there. Ask the person where it went.";
    }
    bool taken = co_await confirm(path);
    if (taken) co_return std::nullopt;
    co_await close();
    co_return "NOT ATTACHED: the file dialog stayed open with " + path.section('/', -1)
        + ". It was closed; try again.";
}

// ---- Saving in GNOME's file manager

Task<bool> FileDialog::takesOnlyNames() {
    // Stays set for the life of the object. Without it, look() skips a file manager's window that
    // has a button to save.
    m_saves = true;
    auto dialog = co_await look(m_scope.stop);
    if (!dialog) co_return false;
    co_return isFileManagers(*dialog);
}

// Tries it where things stand first. goTo() fails if the dialog does not have the keyboard, and
// then the same steps run again through inFront().
Task<bool> FileDialog::showFolder(QString folder) {
    bool isShown = co_await goTo(folder);
    if (isShown) co_return true;
    std::function<Task<bool>()> work = [this, folder] { return goTo(folder); };
    co_return co_await m_services.screen.inFront("choose a folder", {}, work, m_scope);
}

// Remembers the field for the file's name, opens the one for the folder with Ctrl+L, fills it and
// presses Return. It succeeds once the folder's field has lost its place.
Task<bool> FileDialog::goTo(QString folder) {
    m_nameField.reset();
    bool isInName = co_await showsPathField();
    // The folder's field is recognised only by not being this one. If no field had the focus,
    // whichever field gets it next is taken.
    if (isInName) m_nameField = m_field;
    if (!press(Qt::CTRL | Qt::Key_L, m_scope)) co_return false;
    std::function<Task<bool>()> shows = [this] { return showsFolderField(); };
    bool isThere = co_await ScreenChecks::pollUntil(m_services.clock, 2500ms, 150ms, shows, m_scope.stop);
    if (isThere) isThere = co_await m_field->setValue(folder, m_scope.stop);
    if (!isThere || !press(Qt::Key_Return, m_scope)) co_return false;
    std::function<Task<bool>()> leaves = [this] { return leavesFolderField(); };
    co_return co_await ScreenChecks::pollUntil(m_services.clock, 2500ms, 150ms, leaves, m_scope.stop);
}

Task<bool> FileDialog::showsFolderField() {
    bool isShown = co_await showsPathField();
    if (!isShown) co_return false;
    co_return m_field != m_nameField;
}

// Also true if no field has the focus or the dialog is gone, since showsFolderField() is false
// then too.
Task<bool> FileDialog::leavesFolderField() {
    bool isShown = co_await showsFolderField();
    co_return !isShown;
}

// A new window of the app that accessibility does not report.
Task<std::optional<quint64>> FileDialog::unreadWindow() {
    auto& port = m_services.computer.accessibility;
    // The two lists are matched by title. A new window with the same title as a reported one is
    // therefore passed over.
    std::set<QString> told;
    auto windows = co_await port.windows(m_app.pid);
    for (const auto& window : windows) {
        auto facts = co_await port.read(window);
        if (facts) told.insert(facts->title);
    }
    for (const auto& window : m_services.computer.windows.all()) {
        if (window.pid == m_app.pid && !m_known.contains(window.id) && !told.contains(window.title))
            co_return window.id;
    }
    co_return std::nullopt;
}

Task<bool> FileDialog::isUnreadable() {
    auto window = co_await unreadWindow();
    co_return window.has_value();
}

// Works blind, as the window's buttons cannot be read: brings it forward and presses Escape. False
// means that there was no such window.
Task<bool> FileDialog::closeUnread() {
    auto window = co_await unreadWindow();
    if (!window) co_return false;
    m_services.computer.windows.activate(*window);
    co_await m_services.clock.sleep(300ms);
    // press() compares this with the process in front, and an earlier look() may have set it to
    // another one.
    m_pid = m_app.pid;
    press(Qt::Key_Escape, m_scope.with({}));
    co_await m_services.clock.sleep(300ms);
    co_return true;
}

// Looks and sleeps without the request's stop token, so that a dialog is still closed after the
// request was stopped.
Task<bool> FileDialog::close() {
    for (int pass = 0; pass < 2; ++pass) {
        auto dialog = co_await look({});
        // Only the first pass turns to a window that cannot be read. In the second, no dialog
        // means that the first pass closed it.
        if (!dialog && pass == 0) co_return co_await closeUnread();
        if (!dialog) co_return true;
        // A file manager's Cancel button only cancels the path, so close its window.
        auto isWindows = [](const Element& one) { return one.subrole == Subrole::windowButton; };
        auto cancel = isFileManagers(*dialog) ? std::ranges::find_if(dialog->elements, isWindows)
                                              : std::ranges::find_if(dialog->elements, isCancel);
        bool pressed = false;
        if (cancel != dialog->elements.end()) pressed = co_await cancel->node.press({});
        // Escape serves if there is no button to press or if pressing it failed.
        if (!pressed) press(Qt::Key_Escape, m_scope.with({}));
        co_await m_services.clock.sleep(300ms);
    }
    co_return true;
}

} // namespace orvane
