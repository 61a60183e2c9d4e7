/*
 * Reads the clipboard through `wl-paste` on KDE, and leaves the work to `LinuxClipboard` where
 * that program is not in use or this app owns the clipboard. Each read starts one process by way
 * of `run`. Its result has two kinds of failure: no value means that the data took too long or was
 * too large, while empty bytes mean that there was nothing to get.
 */
#include "platform/linux/wayland/WaylandClipboard.h"

#include "platform/linux/wayland/Session.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QStandardPaths>

namespace orvane {

// On other desktops `wl-paste` would have to open a window, and the X server's clipboard works.
static QString reader() {
    if (Session::desktop() != Session::Desktop::kde) return {};
    return QStandardPaths::findExecutable("wl-paste");
}

WaylandClipboard::WaylandClipboard(Processes& processes) : m_processes(processes), m_program(reader()) {}

Task<WaylandClipboard::Bytes> WaylandClipboard::run(std::vector<QString> arguments) {
    Command command{.program = m_program,
                    .arguments = std::move(arguments),
                    .timeLimit = 1s,
                    .outputLimit = 64 << 20,
                    .errors = Command::Errors::dropped};
    try {
        auto ended = co_await m_processes.run(command, {});
        // Output that reaches 64 MiB counts as incomplete, so it is withheld rather than passed on
        // cut off.
        if (ended.timedOut || ended.output.size() >= command.outputLimit) co_return std::nullopt;
        co_return ended.succeeded() ? ended.output : QByteArray();
    } catch (const Error&) {
        co_return QByteArray();
    }
}

Task<WaylandClipboard::Bytes> WaylandClipboard::read(QString form) {
    std::vector<QString> arguments{"--no-newline", "--type", form};
    co_return co_await run(arguments);
}

Task<WaylandClipboard::Bytes> WaylandClipboard::readText() {
    auto text = co_await read("text/plain;charset=utf-8");
    // Only an empty result leads to the second form; after a timeout another attempt could cost a
    // further second.
    if (text && text->isEmpty()) text = co_await read("text/plain");
    co_return text;
}

Task<QString> WaylandClipboard::text() {
    if (m_program.isEmpty() || QGuiApplication::clipboard()->ownsClipboard())
        co_return co_await LinuxClipboard::text();
    auto text = co_await readText();
    co_return QString::fromUtf8(text.value_or(QByteArray()));
}

Task<std::optional<ClipboardForms>> WaylandClipboard::forms() {
    if (m_program.isEmpty() || QGuiApplication::clipboard()->ownsClipboard())
        co_return co_await LinuxClipboard::forms();
    ClipboardForms forms;
    std::vector<QString> list{"--list-types"};
    auto offered = co_await run(list);
    auto text = co_await readText();
    // One missing value gives up the whole set, so that callers never take a partial clipboard for
    // a full one.
    if (!offered || !text) co_return std::nullopt;
    if (!text->isEmpty()) forms["text/plain"] = *text;
    for (const auto& line : offered->split('\n')) {
        auto form = QString::fromUtf8(line.trimmed());
        // The other formats repeat the text in old encodings, and the picture in a dozen formats.
        bool isOther = form.contains('/') && !form.startsWith("text/plain")
                       && (!form.startsWith("image/") || form == "image/png");
        if (!isOther) continue;
        auto bytes = co_await read(form);
        if (!bytes) co_return std::nullopt;
        if (!bytes->isEmpty()) forms[form] = *bytes;
    }
    co_return forms;
}

} // namespace orvane
