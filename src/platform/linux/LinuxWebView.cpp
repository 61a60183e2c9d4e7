/*
 * Loads a page in a separate program inside a bubblewrap sandbox and turns the JSON it prints into
 * a WebPage. The sandbox has no network, so a socket served by PageProxy is handed in as the way
 * out, and the caller's Reach goes to that proxy. The steps of read() depend on each other: the
 * proxy's socket must exist before the sandbox can bind it, and the page's address follows the
 * program in the arguments.
 */
#include "platform/linux/LinuxWebView.h"

#include "base/JsonValue.h"
#include "platform/linux/PageProxy.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>

namespace orvane {

namespace {

// What a browser needs of the system, and no more: no home, no settings, no sockets, no other program's files.
std::vector<QString> sandbox(const QString& program, const QString& proxy) {
    std::vector<QString> all{"--unshare-user", "--unshare-ipc", "--unshare-pid", "--unshare-net",
                             "--unshare-uts", "--unshare-cgroup-try", "--die-with-parent", "--new-session",
                             "--clearenv",
                             // The browser puts its pages into a sandbox of its own, but never for root.
                             "--uid", "1000", "--gid", "1000"};
    // The "try" form skips paths that this system does not have.
    for (QString path : {"/usr", "/bin", "/sbin", "/lib", "/lib64", "/etc/fonts", "/etc/ssl",
                         "/etc/ld.so.cache", "/etc/alternatives", "/var/cache/fontconfig"})
        all.insert(all.end(), {"--ro-bind-try", path, path});
    all.insert(all.end(), {"--proc", "/proc", "--dev", "/dev", "--tmpfs", "/tmp"});
    // These two have no "try": without the program or the socket the sandbox must not start.
    all.insert(all.end(), {"--ro-bind", program, "/orvane/page-reader", "--ro-bind", proxy, "/orvane/proxy"});
    // The environment was cleared, so the program gets just these settings. Its path must stay
    // last, because read() appends the program's own arguments after it.
    all.insert(all.end(), {"--setenv", "HOME", "/tmp", "--setenv", "LANG", "C.UTF-8", "--setenv",
                           "QT_QPA_PLATFORM", "offscreen", "--", "/orvane/page-reader"});
    return all;
}

// Fields that are missing or of another type become empty, so a partly read page still gives a
// result.
WebPage pageOf(const JsonValue& read) {
    WebPage page{.url = QUrl(read["url"].stringValue().value_or("")),
                 .title = read["title"].stringValue().value_or(""),
                 .text = read["text"].stringValue().value_or(""),
                 .hasPassword = read["hasPassword"].boolValue().value_or(false)};
    const auto* links = read["links"].array();
    for (const auto& link : links ? *links : JsonArray()) {
        QUrl url(link["href"].stringValue().value_or(""));
        if (!url.isValid()) continue;
        auto title = link["title"].stringValue().value_or("").trimmed();
        // A link without a title shows its host, or the whole address where there is no host, as
        // in "mailto:" links.
        if (title.isEmpty()) title = url.host().isEmpty() ? url.toString() : url.host();
        page.links.push_back({title, url});
    }
    return page;
}

} // namespace

Task<WebPage> LinuxWebView::read(QUrl url, Duration limit, Reach reach, std::stop_token stop) {
    if (!QFileInfo(m_program).isExecutable() || !QFileInfo("/usr/bin/bwrap").isExecutable())
        throw Error("This computer cannot show pages in the background.");
    // Declared before the proxy, so the folder outlives the proxy whose socket lies in it.
    QTemporaryDir folder;
    auto socket = folder.filePath("proxy");
    PageProxy proxy(socket, std::move(reach));
    auto arguments = sandbox(m_program, socket);
    // Some pages never finish loading. The program stops early enough to send what it has before the limit.
    using std::chrono::steady_clock, std::chrono::milliseconds;
    // Keeps back a quarter of the limit, but at most a second: 20 seconds leave 19 for loading,
    // and 2 seconds leave 1.5.
    auto until = steady_clock::now() + limit - std::min(limit / 4, Duration(1s));
    // On Linux the steady clock is the same for all processes, so the program can compare this
    // moment with its own clock.
    auto moment = std::chrono::duration_cast<milliseconds>(until.time_since_epoch()).count();
    arguments.insert(arguments.end(),
                     {url.toString(QUrl::FullyEncoded), "/orvane/proxy", QString::number(moment)});
    Command command{.program = "/usr/bin/bwrap",
                    .arguments = std::move(arguments),
                    .timeLimit = limit,
                    .errors = Command::Errors::dropped};
    auto ended = co_await m_processes.run(command, stop);
    if (ended.timedOut) throw Error("Timed out loading page in background.");
    auto read = JsonValue::parse(ended.output.trimmed());
    if (!read || !read->object()) throw Error("Could not extract rendered page content.");
    if (auto error = (*read)["error"].stringValue()) {
        // The web engine's own errors look like "ERR_NAME_NOT_RESOLVED". A sentence may be a server's.
        static const QRegularExpression ownReason("^ERR(?:_[A-Z0-9]+){1,6}$");
        if (error->contains(ownReason)) throw Error(*error);
        // Marked as a server's words, with the text kept apart from our own messages.
        throw Error(serversWords, 0, *error);
    }
    co_return pageOf(*read);
}

} // namespace orvane
