/*
 * Reads and changes the tabs of Chromium and Firefox through an extension that answers over a
 * relay process, one local socket for each open profile. request() writes the file that lets a
 * browser start the relay, then installs the extension if it is absent. After that, tabs(),
 * select(), open() and close() go through the browser's sockets in turn, and command() numbers
 * each message and passes it to ask() with a time limit. A relay that fails or stays silent counts
 * as no answer, so the others still get their turn. access() judges from sockets and files on
 * disk, and remembers only a refusal.
 */
#include "platform/linux/LinuxBrowserTabs.h"

#include "base/Deadline.h"
#include "base/Descriptor.h"
#include "base/Files.h"
#include "platform/linux/ProcessTable.h"

#include <QDir>
#include <QFileInfo>
#include <QLocalSocket>
#include <QStandardPaths>

#include <csignal>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace orvane {

namespace {

// Both browsers require the manifest's file name to equal the name inside it, so introduction()
// and introduceRelay() share this one constant.
const QString relayName = "orvane.tabs";

struct Family {
    std::vector<QString> ids;
    // Below the home folder: where the browser looks for programs that extensions may start.
    QString relays;
    // The extensions that may start the relay.
    JsonObject callers;
    // Where root unpacks the extension.
    QString extension;
};

// The list is static because familyOf() hands out pointers into it, which request() still uses
// after it has waited for the installation.
const std::vector<Family>& families() {
    static const std::vector<Family> all{
        {{"chromium"},
         ".config/chromium/NativeMessagingHosts",
         // The id follows from the key in the extension's manifest.
         {{"allowed_origins", std::vector<QString>{"chrome-extension://afjenlddbdihjhpojonfjboggbpccbmc/"}}},
         "/usr/share/chromium/extensions/orvane"},
        {{"firefox-esr", "firefox"},
         ".mozilla/native-messaging-hosts",
         {{"allowed_extensions", std::vector<QString>{"tabs@orvane"}}},
         "/usr/share/mozilla/extensions/{ec8030f7-c20a-464f-9b0e-13a3a9e97384}/tabs@orvane.xpi"}};
    return all;
}

const Family* familyOf(const App& app) {
    auto found = std::ranges::find_if(families(),
                                      [&](const Family& one) { return std::ranges::count(one.ids, app.id); });
    return found == families().end() ? nullptr : &*found;
}

bool isInstalled(const Family& family) { return QFileInfo::exists(family.extension); }

QString introduction(const Family& family) {
    return QDir::homePath() + "/" + family.relays + "/" + relayName + ".json";
}

bool isIntroduced(const Family& family) { return QFileInfo::exists(introduction(family)); }

// Each relay's socket is named after the processes of the browser and the relay.
QDir relayFolder() { return QDir(qEnvironmentVariable("XDG_RUNTIME_DIR") + "/orvane-tabs"); }

// One socket for each profile that is open in the browser.
std::vector<QString> relaysOf(const App& browser) {
    std::vector<QString> sockets;
    auto folder = relayFolder();
    // A socket is called "<browser>.<relay>", such as "4120.4377". The dot in the filter keeps
    // browser 412 from matching it, and the part after the dot is looked up as /proc/4377. Sockets
    // are listed only with QDir::System.
    for (const auto& name : folder.entryList({QString::number(browser.pid) + ".*"}, QDir::System)) {
        // A killed relay leaves its socket behind.
        if (QFileInfo::exists("/proc/" + name.section('.', 1))) sockets.push_back(folder.filePath(name));
    }
    return sockets;
}

// Sends a line, and waits for the answer with the same number.
Task<JsonValue> ask(QString socket, JsonObject words, std::stop_token stop) {
    // The message must already carry its "id", which command() sets. If the connection fails or
    // ends before the answer, the loop stops and the error below is thrown.
    QLocalSocket relay;
    relay.connectToServer(socket);
    relay.write(JsonValue(words).toJson() + "\n");
    while (relay.state() == QLocalSocket::ConnectedState) {
        // Lines that are already buffered are used up before waiting, since readyRead announces
        // only new data. Answers with another number are dropped.
        while (relay.canReadLine()) {
            auto answer = JsonValue::parse(relay.readLine().trimmed());
            if (answer && (*answer)["id"] == words["id"]) co_return std::move(*answer);
        }
        Completion<> changed;
        // Both connections end with this object at the close of each pass, so handlers do not pile
        // up while unrelated lines arrive.
        QObject waiting;
        QObject::connect(&relay, &QLocalSocket::readyRead, &waiting, [changed] { changed.finish(); });
        QObject::connect(&relay, &QLocalSocket::disconnected, &waiting, [changed] { changed.finish(); });
        co_await outcome(changed, stop);
    }
    throw Error("The browser does not answer.");
}

// A missing field does not reject the tab: it gets a default, with order and index counting from
// 1. Line breaks and runs of spaces in a title become single spaces.
BrowserTab tabOf(const JsonValue& read) {
    return {.window = read["window"].intValue().value_or(0),
            .id = read["id"].intValue().value_or(0),
            .windowOrder = int(read["order"].intValue().value_or(1)),
            .index = int(read["index"].intValue().value_or(1)),
            .isCurrent = read["current"].boolValue().value_or(false),
            .url = read["url"].stringValue().value_or(""),
            .title = read["title"].stringValue().value_or("").simplified()};
}

// A copy that no program can change while the person types their password.
Descriptor sealedCopy(const QString& path) {
    auto bytes = Files::read(path);
    Descriptor copy(::memfd_create("extension", MFD_ALLOW_SEALING | MFD_CLOEXEC));
    // The seals come last because F_SEAL_WRITE would also block this write. F_SEAL_SEAL then fixes
    // the set of seals. A write that stores only part of the bytes counts as a failure.
    if (!bytes || copy.fd < 0 || ::write(copy.fd, bytes->constData(), size_t(bytes->size())) != bytes->size()
        || ::fcntl(copy.fd, F_ADD_SEALS, F_SEAL_WRITE | F_SEAL_GROW | F_SEAL_SHRINK | F_SEAL_SEAL) != 0)
        throw Error("Could not read " + path);
    return copy;
}

} // namespace

LinuxBrowserTabs::LinuxBrowserTabs(Clock& clock, Processes& processes, QString programs)
    : m_clock(clock), m_processes(processes), m_programs(std::move(programs)) {
    // Without any manifest, the person has not asked for tabs yet or has called it off through
    // forget(), so a start must not write one.
    if (std::ranges::none_of(families(), isIntroduced)) return;
    try {
        // The relay may have moved since the last start.
        introduceRelay();
    } catch (const Error& error) {
        // On a full disk, Orvane still starts and the browsers keep the old path.
        qWarning("[Tabs] The browsers were not told of the relay: %s", error.what());
    }
}

bool LinuxBrowserTabs::knows(const App& app) const { return familyOf(app); }

void LinuxBrowserTabs::introduceRelay() const {
    for (const auto& family : families()) {
        JsonObject manifest{{"name", relayName},
                            {"description", "Lets Orvane see and tidy up your tabs."},
                            {"path", m_programs + "/orvane-tab-relay"},
                            {"type", "stdio"}};
        for (const auto& [name, value] : family.callers) manifest.set(name, value);
        QDir().mkpath(QFileInfo(introduction(family)).path());
        Files::write(introduction(family), JsonValue(manifest).toJson({.indented = true}));
    }
}

Task<BrowserTabs::Access> LinuxBrowserTabs::access(App browser) {
    // A live relay shows that the extension is at work, whatever the files say. With both files
    // but no relay, a running browser has to restart first, while one with pid 0 will load the
    // extension when it starts.
    if (!relaysOf(browser).empty()) co_return Access::granted;
    const auto* family = familyOf(browser);
    if (family && isInstalled(*family) && isIntroduced(*family))
        co_return browser.pid ? Access::fromNextStart : Access::granted;
    co_return m_wasRefused ? Access::denied : Access::notDetermined;
}

// Unpacks the extension. The desktop asks for the password, unless Orvane runs as root.
Task<bool> LinuxBrowserTabs::install() {
    // The package has its own installer, so that the desktop can say what the password is for.
    QFileInfo own(m_programs + "/install-tabs");
    bool isRoots = own.isExecutable() && own.ownerId() == 0;
    auto archive = sealedCopy(m_programs + "/orvane-tabs.tar");
    // The descriptor closes on exec, so the child cannot inherit it and opens it through this
    // process instead, as in /proc/4120/fd/17. `archive` therefore has to live until the command
    // has ended.
    auto copy = "/proc/" + QString::number(::getpid()) + "/fd/" + QString::number(archive.fd);
    // With --no-same-owner, the unpacked files belong to the user who runs tar, not to the owner
    // recorded in the archive.
    std::vector<QString> unpack{"/usr/bin/tar", "--extract",   "--no-same-owner", "--file",
                                copy,           "--directory", "/usr/share"};
    if (isRoots) unpack = {own.filePath()};
    if (::geteuid() != 0) unpack.insert(unpack.begin(), "/usr/bin/pkexec");
    // The time limit includes the wait for the password, because pkexec is part of the command.
    Command command{
        .program = unpack.front(), .arguments = {unpack.begin() + 1, unpack.end()}, .timeLimit = 3min};
    auto ended = co_await m_processes.run(command, {});
    co_return ended.succeeded();
}

Task<BrowserTabs::Access> LinuxBrowserTabs::request(App browser) {
    const auto* family = familyOf(browser);
    if (!family) co_return Access::denied;
    try {
        // Comes before the installation so that access() finds both files at the end. If the
        // extension is already there, no password is needed.
        introduceRelay();
        bool isThere = isInstalled(*family);
        if (!isThere) isThere = co_await install();
        m_wasRefused = !isThere;
    } catch (const Error& error) {
        // Without a program that asks for the password, nothing can be installed.
        qWarning("[Tabs] The extension was not installed: %s", error.what());
        m_wasRefused = true;
    }
    co_return co_await access(browser);
}

bool LinuxBrowserTabs::forget() {
    m_wasRefused = false;
    bool isGone = true;
    // &= does not short-circuit, so a failed removal does not keep the other browsers' manifests
    // in place. The extension itself stays installed.
    for (const auto& family : families()) isGone &= Files::remove(introduction(family));
    // Running relays would otherwise serve until their browser ends.
    for (const auto& socket : relayFolder().entryList(QDir::System)) {
        auto relay = ProcessTable::process(socket.section('.', 1).toInt());
        // The number in a leftover socket's name may belong to another process by now, so the
        // executable is checked before the signal.
        if (relay && relay->executable.endsWith("/orvane-tab-relay")) ::kill(relay->pid, SIGTERM);
    }
    return isGone;
}

Task<std::optional<JsonValue>> LinuxBrowserTabs::command(QString relay, JsonObject words,
                                                         std::stop_token stop) {
    // `words` is this call's own copy, so callers can send the same object to several relays and
    // each message still gets a fresh number.
    words.set("id", ++m_number);
    auto work = [relay, words](std::stop_token stop) { return ask(relay, words, stop); };
    try {
        auto answer = co_await Deadline::run(m_clock, 5s, stop, work);
        // Success needs a "done" that is not null, even where the caller ignores its content, as
        // select() does.
        auto done = answer["done"];
        if (!done.isNull()) co_return std::move(done);
        qWarning("[Tabs] The browser did not do it: %s",
                 qPrintable(answer["error"].stringValue().value_or("no reason given")));
    } catch (const Error& error) {
        qWarning("[Tabs] The browser did not answer: %s", error.what());
    }
    co_return std::nullopt;
}

Task<std::optional<std::vector<BrowserTab>>> LinuxBrowserTabs::tabs(App browser, std::stop_token stop) {
    JsonObject words{{"do", "list"}};
    std::vector<JsonArray> profiles;
    for (const auto& relay : relaysOf(browser)) {
        // Relays are asked one after the other, so two silent ones delay the list by about ten
        // seconds.
        auto answer = co_await command(relay, words, stop);
        if (answer && answer->array()) profiles.push_back(*answer->array());
    }
    // Nothing means that no relay gave a list; an empty list means that the browser answered and
    // has no tabs.
    if (profiles.empty()) co_return std::nullopt;
    // The profile that the person used last comes first.
    std::ranges::stable_sort(profiles, std::greater(), [](const JsonArray& profile) {
        // The time is read from the profile's first tab. A profile without tabs counts as 0 and
        // goes last.
        return profile.empty() ? 0 : profile.front()["focusedAt"].intValue().value_or(0);
    });
    std::vector<BrowserTab> tabs;
    for (const auto& profile : profiles) {
        // Continues the window numbers across profiles: after a profile whose last tab is in
        // window 2, the next one's window 1 becomes 3. This needs each profile's last tab to carry
        // its highest window number.
        int windowsBefore = tabs.empty() ? 0 : tabs.back().windowOrder;
        for (const auto& tab : profile) {
            tabs.push_back(tabOf(tab));
            tabs.back().windowOrder += windowsBefore;
        }
    }
    co_return std::optional(tabs);
}

Task<bool> LinuxBrowserTabs::select(App browser, qint64 tab, std::stop_token stop) {
    JsonObject words{{"do", "select"}, {"tab", tab}};
    for (const auto& relay : relaysOf(browser)) {
        auto answer = co_await command(relay, words, stop);
        if (answer) co_return true;
    }
    co_return false;
}

Task<std::optional<BrowserTabs::Opened>> LinuxBrowserTabs::open(App browser, QUrl url, Place place,
                                                                std::optional<qint64> window,
                                                                std::stop_token stop) {
    auto address = url.toString(QUrl::FullyEncoded);
    JsonObject words{{"do", "open"}, {"url", address}, {"newWindow", place == Place::window}};
    if (window) words.set("window", *window);
    auto relays = relaysOf(browser);
    std::optional<JsonValue> answer;
    // With a window and three relays, "onlyThere" is true, true, false. Without a window it is
    // false from the start, so the first relay that succeeds opens the page and ends the loop.
    for (size_t i = 0; i < relays.size() && !answer; ++i) {
        // Only one profile has the window. If the window is gone, the last profile asked opens the page anyway.
        words.set("onlyThere", window && i + 1 < relays.size());
        answer = co_await command(relays[i], words, stop);
    }
    if (!answer) co_return std::nullopt;
    Opened opened{.tab = tabOf(*answer), .previous = (*answer)["previous"].intValue()};
    // The caller gets back the address it asked for, whatever the answer says or lacks.
    opened.tab.url = address;
    opened.tab.isCurrent = true;
    co_return std::optional(opened);
}

Task<std::optional<int>> LinuxBrowserTabs::close(App browser, std::vector<qint64> tabs,
                                                 std::stop_token stop) {
    JsonObject words{{"do", "close"}, {"tabs", JsonArray(tabs.begin(), tabs.end())}};
    std::optional<int> closed;
    // The tabs may be spread over several profiles, so no relay is skipped after a success. Counts
    // of 2, no answer and 1 give 3; the result is empty only if no relay gave a count.
    for (const auto& relay : relaysOf(browser)) {
        auto answer = co_await command(relay, words, stop);
        auto count = answer ? answer->intValue() : std::nullopt;
        if (count) closed = closed.value_or(0) + int(*count);
    }
    co_return closed;
}

} // namespace orvane
