#include "tools/LostLines.h"

#include "base/Files.h"
#include "request/Doubts.h"
#include "request/FileRead.h"
#include "request/RequestWords.h"
#include "request/Understanding.h"

#include <QFileInfo>

#include <algorithm>

namespace orvane {

// The lines that are not blank. Absent for a file that is no text.
static std::optional<QStringList> linesOf(const QString& path) {
    constexpr qint64 longFile = 1 << 20;
    QFileInfo file(path);
    auto bytes = file.isFile() && file.size() <= longFile ? Files::read(path) : std::nullopt;
    if (!bytes || bytes->contains('\0')) return {};
    auto lines = QString::fromUtf8(*bytes).split('\n');
    lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
    return lines;
}

std::vector<QString> LostLines::of(const QString& path, const QString& text) {
    auto lines = linesOf(path).value_or(QStringList());
    lines.removeIf([&](const QString& line) { return text.contains(line.trimmed()); });
    return {lines.begin(), lines.end()};
}

// The request brought the file along, or a tool read it.
static bool wasRead(const QString& path, const RequestScope& scope) {
    const auto& material = scope->part<Understanding>().material;
    return scope->part<FileRead>().all.contains(path)
           || std::ranges::count(material, std::optional(path), &Understanding::Material::path);
}

std::optional<QString> LostLines::doubt(const QString& path, const QString& text, const RequestScope& scope) {
    QFileInfo file(path);
    if (!file.isFile() || !RequestWords::asksToAdd(scope->context.currentWords())) return {};
    auto lines = linesOf(path);
    // The lines of a Word file cannot be compared. A model that has read the file knows them.
    bool isLost = lines ? 2 * of(path, text).size() > size_t(lines->size()) : !wasRead(path, scope);
    if (!isLost || !scope->part<Doubts>().isNew("lost lines")) return {};
    return "Not written: " + file.fileName()
           + " holds more than that, and something is to be added. Read it with read_file and write its "
             "whole new text. To replace all that it holds, make the same call again.";
}

} // namespace orvane
