#include "tools/LostLines.h"

#include "base/Files.h"
#include "request/RequestWords.h"

#include <QFileInfo>

#include <algorithm>

namespace orvane {

std::optional<QString> LostLines::refusal(const QString& path, const QString& text,
                                          const RequestScope& scope) {
    constexpr qint64 longFile = 1 << 20;
    QFileInfo file(path);
    if (!RequestWords::asksToAdd(scope->context.currentWords()) || !file.isFile() || file.size() > longFile)
        return {};
    auto lines = QString::fromUtf8(Files::read(path).value_or("")).split('\n');
    lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
    auto kept =
        std::ranges::count_if(lines, [&](const QString& line) { return text.contains(line.trimmed()); });
    if (2 * kept >= lines.size()) return {};
    return "Not written: " + file.fileName()
           + " holds more than that, and all of it would be lost, while something is to be added. Read it "
             "with "
             "read_file, then write its whole text with the new part in it.";
}

} // namespace orvane
