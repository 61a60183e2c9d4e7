/*
 * Reads the desktop files of the installed apps into one list and answers questions about it: by
 * id, window class, executable, window title or file type. `all` rereads the folders when their
 * modification times differ from the remembered ones, and the public lookups call it before they
 * search. The pointers they return lead into that list, so a later lookup that rereads it makes
 * them invalid.
 */
#include "platform/linux/DesktopEntries.h"

#include "base/Files.h"
#include "platform/linux/KeyGroup.h"

#include <QDir>
#include <QDirIterator>
#include <QLocale>
#include <QRegularExpression>
#include <QStandardPaths>

#include <algorithm>
#include <set>

namespace orvane {

namespace {

// Lists in desktop files usually end with a semicolon: "text/plain;text/html;" gives two parts,
// not three.
std::vector<QString> list(const QString& text) {
    auto parts = text.split(';', Qt::SkipEmptyParts);
    return {parts.begin(), parts.end()};
}

// In the languages that Orvane speaks.
std::vector<QString> otherNames(const KeyGroup& group) {
    std::vector<QString> names;
    for (auto key : {"Name", "Name[vi]", "GenericName", "GenericName[vi]"}) names.push_back(group.value(key));
    // Only Debian calls the browser "Firefox ESR".
    if (names.front().endsWith(" ESR")) names.push_back(names.front().chopped(4));
    // Comes last because the check above needs the value of "Name" at the front, even if it is
    // empty.
    std::erase(names, QString());
    return names;
}

// Whether the program runs other programs, and so does not identify an app.
bool isLauncher(const QString& program) {
    // The slash and the end anchor make the whole file name count: "/usr/bin/python3.12" matches,
    // "/usr/bin/flash" does not.
    static const QRegularExpression names(
        "/(env|sh|bash|dash|python[0-9.]*|perl|ruby|node|java|gjs|mono|wine|flatpak|snap)$");
    return names.match(program).hasMatch();
}

// Gives nothing for an entry that is not an app, is hidden, or names a program in TryExec that is
// not installed.
std::optional<DesktopEntry> readEntry(const QString& file, const QString& id) {
    KeyGroup group(Files::read(file).value_or(""), "Desktop Entry");
    auto isTrue = [&](const char* key) { return group.value(key) == "true"; };
    if (group.value("Type") != "Application" || group.value("Exec").isEmpty()) return {};
    if (isTrue("Hidden") || isTrue("NoDisplay")) return {};
    auto needs = group.value("TryExec");
    if (!needs.isEmpty() && QStandardPaths::findExecutable(needs).isEmpty()) return {};
    DesktopEntry entry{
        .app = {.id = id, .name = group.localized("Name"), .file = file, .otherNames = otherNames(group)},
        .command = group.value("Exec"),
        .runsInTerminal = isTrue("Terminal"),
        .folder = group.value("Path"),
        .windowClass = group.value("StartupWMClass"),
        .types = list(group.value("MimeType"))};
    // Needs the command and the app's name, so the entry is filled in before its program is looked
    // up.
    auto command = entry.commandLine();
    auto program = command.empty() ? QString() : QStandardPaths::findExecutable(command.front());
    // Links are resolved, so `forProgram` finds an app only by the resolved path of its
    // executable.
    if (!program.isEmpty()) entry.program = QFileInfo(program).canonicalFilePath();
    if (isLauncher(entry.program)) entry.program.clear();
    return entry;
}

QStringList applicationFolders() {
    return QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation);
}

} // namespace

// Splits the command into words in one pass. `open` tells whether a word has begun, which `word`
// alone cannot, as a quoted word may be empty. For example, `app --name="My App" %U` without an
// address gives "app" and "--name=My App".
std::vector<QString> DesktopEntry::commandLine(const QUrl& address) const {
    std::vector<QString> words;
    QString word;
    bool quoted = false, open = false;
    auto finish = [&] {
        if (open) words.push_back(word);
        word.clear();
        open = false;
    };
    // An empty text does not begin a word, so a field code without a value leaves no empty
    // argument behind.
    auto add = [&](const QString& text) {
        word += text;
        open |= !text.isEmpty();
    };
    for (qsizetype i = 0; i < command.size(); ++i) {
        auto character = command[i];
        bool isLast = i + 1 == command.size();
        if (character == '\\' && !isLast) {
            // The character after a backslash is taken literally, inside quotes and outside: it
            // neither ends the word nor toggles the quotes.
            add(command[++i]);
        } else if (character == '"') {
            quoted = !quoted;
            // Makes `""` an empty argument instead of nothing.
            open = true;
        } else if (character == ' ' && !quoted) {
            finish();
        } else if (character == '%' && !isLast) {
            // A field code: a placeholder for a file, an address or the app's name. Deprecated codes are left out.
            auto field = command[++i].toLower();
            if (field == '%') add(field);
            if (field == 'c') add(app.name);
            if (field == 'u') add(address.toString(QUrl::FullyEncoded));
            if (field == 'f') add(address.toLocalFile());
        } else {
            add(character);
        }
    }
    finish();
    // A quote that was never closed makes the whole command malformed.
    return quoted ? std::vector<QString>() : words;
}

const std::vector<DesktopEntry>& DesktopEntries::all() {
    auto folders = applicationFolders();
    std::vector<QDateTime> changed;
    for (const auto& folder : folders) changed.push_back(QFileInfo(folder).lastModified());
    // While nothing has changed, the list stays untouched and pointers into it remain valid.
    if (changed == m_read) return m_all;
    m_read = changed;
    m_all.clear();
    std::set<QString> seen;
    for (const auto& folder : folders) {
        std::map<QString, QString> files;
        QDirIterator found(folder, {"*.desktop"}, QDir::Files, QDirIterator::Subdirectories);
        while (found.hasNext()) {
            auto file = found.next();
            // The id is the path below the folder without ".desktop", with dashes for slashes:
            // "kde/viewer.desktop" becomes "kde-viewer". The map sorts by id, so the order does
            // not depend on how the disk lists the files.
            files.emplace(QDir(folder).relativeFilePath(file).chopped(8).replace('/', '-'), file);
        }
        for (const auto& [id, file] : files) {
            // The person's own file hides the system's, even when it says that there is no such app.
            if (!seen.insert(id).second) continue;
            if (auto entry = readEntry(file, id)) m_all.push_back(std::move(*entry));
        }
    }
    // When people ask for a text editor, they mean one with a window.
    std::ranges::stable_partition(m_all, std::logical_not(), &DesktopEntry::runsInTerminal);
    return m_all;
}

// Searches the list as it is, without rereading, so that `forType` can call it while holding
// pointers.
const DesktopEntry* DesktopEntries::find(const QString& id) const {
    auto found = std::ranges::find(m_all, id, [](const DesktopEntry& entry) { return entry.app.id; });
    return found == m_all.end() ? nullptr : &*found;
}

const DesktopEntry* DesktopEntries::withId(const QString& id) {
    all();
    return find(id);
}

// An exact class from a desktop file wins over a resemblance to an id, hence two passes. An empty
// class is refused first, since it would equal that of every entry that names none.
const DesktopEntry* DesktopEntries::forWindow(const QString& windowClass) {
    if (windowClass.isEmpty()) return nullptr;
    auto same = [&](const QString& text) { return text.compare(windowClass, Qt::CaseInsensitive) == 0; };
    for (const auto& entry : all()) {
        if (same(entry.windowClass)) return &entry;
    }
    // "Mousepad" belongs to "org.xfce.mousepad".
    for (const auto& entry : m_all) {
        if (same(entry.app.id) || same(entry.app.id.section('.', -1))) return &entry;
    }
    return nullptr;
}

const DesktopEntry* DesktopEntries::forProgram(const QString& executable) {
    // Entries started through a launcher have an empty program, and an empty path would match the
    // first of them.
    if (executable.isEmpty()) return nullptr;
    auto found = std::ranges::find(all(), executable, &DesktopEntry::program);
    return found == m_all.end() ? nullptr : &*found;
}

const DesktopEntry* DesktopEntries::forTitle(const QString& title) {
    static const QRegularExpression dash(" [-–—] ");
    auto parts = title.split(dash);
    if (parts.size() < 2) return nullptr;
    // Only the part after the last dash counts, and it must equal the app's name exactly. A title
    // without such a dash finds nothing.
    auto isIt = [&](const DesktopEntry& entry) { return entry.app.name == parts.last(); };
    auto found = std::ranges::find_if(all(), isIt);
    return found == m_all.end() ? nullptr : &*found;
}

// Rereads once at the start; afterwards the list must stay still, because `fitting` points into
// it.
std::vector<const DesktopEntry*> DesktopEntries::forType(const QString& type) {
    all();
    std::vector<const DesktopEntry*> fitting;
    auto add = [&](const DesktopEntry* entry) {
        // Skips apps that are not in the list, and keeps an app at its first, most preferred
        // place.
        if (entry && !std::ranges::count(fitting, entry)) fitting.push_back(entry);
    };
    // The order decides the preference: configuration folders before application folders, and in
    // both the person's own before the system's.
    auto files = QStandardPaths::locateAll(QStandardPaths::ConfigLocation, "mimeapps.list")
                 + QStandardPaths::locateAll(QStandardPaths::ApplicationsLocation, "mimeapps.list");
    for (const auto& file : files) {
        KeyGroup choices(Files::read(file).value_or(""), "Default Applications");
        for (const auto& choice : list(choices.value(type)))
            add(find(choice.endsWith(".desktop") ? choice.chopped(8) : choice));
    }
    // Apps that merely declare the type follow after the chosen ones.
    for (const auto& entry : m_all) {
        if (std::ranges::count(entry.types, type)) add(&entry);
    }
    return fitting;
}

} // namespace orvane
