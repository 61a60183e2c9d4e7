/*
 * Gets text, tables and first-page pictures by running a separate reader program in the sandbox
 * and taking apart what it prints. read(), sheets() and picture() each build the arguments, and
 * all go through run(), which turns the exit status into output, nothing or an Error. Text and
 * tables are then parsed on the worker, while a picture is checked and copied directly. Only
 * read() has a way to go on when the sandbox fails.
 */
#include "documents/DocumentReader.h"

#include "formats/FileKind.h"
#include "formats/PlainText.h"
#include "foundation/PathCanonicalizer.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace orvane {

// The reader's answer when a file holds nothing that can be read.
static constexpr int nothingToRead = 3;

// The reader was never started.
struct NoSandbox : Error {
    // A type of its own lets read() tell this failure from a damaged file. As it is still an
    // Error, sheets() and picture() simply pass it on.
    explicit NoSandbox(const Error& error) : Error(error) {}
};

static QString readerBesideThisProgram() {
    return PathCanonicalizer::canonical(QCoreApplication::applicationDirPath()) + "/orvane-reader";
}

DocumentReader::DocumentReader(Sandbox& sandbox, QString program)
    : m_sandbox(sandbox), m_program(program.isEmpty() ? readerBesideThisProgram() : std::move(program)) {}

Task<std::optional<QByteArray>> DocumentReader::run(std::vector<QString> arguments, QString path,
                                                    std::stop_token stop) {
    // The path goes right after the mode: "sheets", "50" becomes "sheets", path, "50". The
    // arguments must therefore hold at least the mode.
    arguments.insert(arguments.begin() + 1, path);
    auto environment = plainEnvironment("/tmp");
    // The reader already recognises the text of several pages in parallel.
    environment["OMP_THREAD_LIMIT"] = "1";
    Command command{.program = m_program,
                    .arguments = std::move(arguments),
                    .environment = std::move(environment),
                    .timeLimit = 28s,
                    .outputLimit = 64 << 20};
    SandboxRules rules{.readable = {path}, .memory = 1 << 30};
    Ended ended;
    // Only what the sandbox itself throws becomes NoSandbox. A bad exit or a timeout is thrown
    // further down as a plain Error, so it never leads to reading without a sandbox.
    try {
        ended = co_await m_sandbox.run(command, rules, stop);
    } catch (const Error& error) {
        throw NoSandbox(error);
    }
    // Checked before the status, so that a reader that ran out of time is not reported as a
    // damaged file.
    if (ended.timedOut) {
        throw Error("Could not read " + QFileInfo(path).fileName()
                    + ": it took too long. The computer is busy, or the file is very large.");
    }
    if (ended.status == nothingToRead) co_return std::nullopt;
    // Output that reaches the limit may have been cut off, so it counts as a failure even if the
    // status is good.
    if (!ended.succeeded() || ended.output.size() >= command.outputLimit)
        throw Error("Could not read " + QFileInfo(path).fileName() + ": it is damaged or too large.");
    co_return ended.output;
}

Task<std::optional<DocumentReader::Document>> DocumentReader::read(QString path, std::stop_token stop) {
    std::optional<QByteArray> printed;
    // The exception is kept for later because a coroutine cannot co_await inside a catch block,
    // and the fallback runs on the worker.
    std::exception_ptr noSandbox;
    try {
        std::vector<QString> arguments(1, "text");
        printed = co_await run(std::move(arguments), path, stop);
    } catch (const NoSandbox&) {
        noSandbox = std::current_exception();
    }
    auto parse = [&]() -> std::optional<Document> {
        auto name = QFileInfo(path).fileName();
        if (noSandbox) {
            // If no sandbox works, plain text is read without one, as it needs no parsing.
            auto text = FileKind::of(name).isPlain() ? PlainText::read(path) : std::nullopt;
            // Other kinds of files, and plain ones without text, give the sandbox's error here
            // rather than an empty answer.
            if (!text || text->isEmpty()) std::rethrow_exception(noSandbox);
            return Document{.name = name, .kind = "text", .text = PlainText::tidied(*text)};
        }
        if (!printed) return {};
        auto kind = printed->indexOf('\n');
        return Document{.name = name,
                        .kind = QString::fromUtf8(printed->first(kind)),
                        .text = QString::fromUtf8(printed->sliced(kind + 1))};
    };
    co_return co_await m_worker.run(parse);
}

Task<std::vector<Sheet>> DocumentReader::sheets(QString path, qsizetype rowLimit, std::stop_token stop) {
    std::vector<QString> arguments(1, "sheets");
    arguments.push_back(QString::number(rowLimit));
    auto printed = co_await run(std::move(arguments), path, stop);
    if (!printed) co_return std::vector<Sheet>();
    auto parse = [&] { return Sheet::read(*printed); };
    auto sheets = co_await m_worker.run(parse);
    if (!sheets)
        throw Error("Could not read " + QFileInfo(path).fileName() + ": it is damaged or too large.");
    co_return *std::move(sheets);
}

// The reader prints the size in a line and then the pixels, so a malicious file can do no harm here.
Task<QImage> DocumentReader::picture(QString path, QSize most, std::stop_token stop) {
    std::vector<QString> arguments(1, "picture");
    arguments.push_back(QString::number(most.width()));
    arguments.push_back(QString::number(most.height()));
    auto printed = co_await run(std::move(arguments), path, stop);
    if (!printed) co_return QImage();
    // Without a line break the index is -1. The header is then empty, both numbers become 0, and
    // the result is a null picture.
    auto end = printed->indexOf('\n');
    auto numbers = printed->first(std::max<qsizetype>(end, 0)).split(' ');
    QSize size(numbers.value(0).toInt(), numbers.value(1).toInt());
    // Each pixel takes four bytes: after "2 3" and its line break, exactly 24 bytes must follow.
    // The product starts as qsizetype so that it is not worked out in int.
    bool isWhole = !size.isEmpty() && size.width() <= most.width() && size.height() <= most.height()
                   && printed->size() - end - 1 == qsizetype(4) * size.width() * size.height();
    if (!isWhole) co_return QImage();
    auto* dots = reinterpret_cast<const uchar*>(printed->constData() + end + 1);
    // This QImage constructor only refers to the bytes in `printed`, which end with this
    // coroutine, so copy() gives the picture its own.
    co_return QImage(dots, size.width(), size.height(), 4 * size.width(), QImage::Format_RGB32).copy();
}

} // namespace orvane
