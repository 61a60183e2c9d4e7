#include "documents/DocumentReader.h"

#include "foundation/PathCanonicalizer.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace orvane {

// The reader's answer when a file holds nothing that can be read.
static constexpr int nothingToRead = 3;

static QString readerBesideThisProgram() {
    return PathCanonicalizer::canonical(QCoreApplication::applicationDirPath()) + "/orvane-reader";
}

DocumentReader::DocumentReader(Sandbox& sandbox, QString home, QString program)
    : m_sandbox(sandbox),
      m_home(PathCanonicalizer::canonical(home)),
      m_program(program.isEmpty() ? readerBesideThisProgram() : std::move(program)) {}

Task<std::optional<QByteArray>> DocumentReader::run(std::vector<QString> arguments, QString path,
                                                    std::stop_token stop) {
    path = PathCanonicalizer::canonical(path);
    arguments.insert(arguments.begin() + 1, path);
    auto environment = plainEnvironment("/tmp");
    // Recognises the text of several pages at a time as it is.
    environment["OMP_THREAD_LIMIT"] = "1";
    Command command{.program = m_program,
                    .arguments = std::move(arguments),
                    .environment = std::move(environment),
                    .timeLimit = 28s,
                    .outputLimit = 64 << 20};
    SandboxRules rules{.home = m_home, .readable = {m_program, path}};
    auto ended = co_await m_sandbox.run(command, rules, stop);
    if (ended.status == nothingToRead) co_return std::nullopt;
    if (!ended.succeeded() || ended.output.size() >= command.outputLimit)
        throw Error("Could not read " + QFileInfo(path).fileName() + ": it is damaged or too large.");
    co_return ended.output;
}

Task<std::optional<DocumentReader::Document>> DocumentReader::read(QString path, std::stop_token stop) {
    std::vector<QString> arguments(1, "text");
    auto printed = co_await run(std::move(arguments), path, stop);
    if (!printed) co_return std::nullopt;
    auto parse = [&] {
        auto kind = printed->indexOf('\n');
        return Document{.name = QFileInfo(path).fileName(),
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

} // namespace orvane
