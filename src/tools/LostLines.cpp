#include "tools/LostLines.h"

#include "base/Files.h"
#include "base/Text.h"
#include "request/FileRead.h"
#include "request/RequestWords.h"

#include <QFileInfo>

#include <algorithm>
#include <set>

namespace orvane {

std::optional<QString> LostLines::refusal(const QString& path, const QString& text,
                                          const RequestScope& scope) {
    constexpr qint64 longFile = 1 << 20;
    QFileInfo file(path);
    auto request = scope->context.currentWords();
    if (!RequestWords::asksToChangePart(request) || !file.isFile() || file.size() > longFile) return {};
    auto bytes = Files::read(path).value_or("");
    auto lines = QString::fromUtf8(bytes).split('\n');
    lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
    // What the person names may go: "2 kg of coffee", but not every line with a "the" in it.
    auto said =
        RequestWords::asksToTakeOut(request) ? Text::words(Text::fold(request)) : std::vector<QString>();
    auto kept = std::ranges::count_if(lines, [&](const QString& line) {
        auto words = Text::words(Text::fold(line));
        std::erase_if(words, [](const QString& word) { return word.size() < 3; });
        auto named = std::ranges::count_if(words, [&](auto& word) { return std::ranges::count(said, word); });
        return text.contains(line.trimmed()) || (named > 0 && 2 * size_t(named) >= words.size());
    });
    // The lines of a Word file are not to be seen in it.
    bool isText = !bytes.contains('\0');
    if (isText && 2 * kept >= lines.size()) return {};
    // Whoever has read it and insists writes it anew, such as in another language. The person is asked anyway.
    struct Told {
        std::set<QString> files;
    };
    bool wasRead = scope->part<FileRead>().all.contains(path);
    if (wasRead && !scope->part<Told>().files.insert(path).second) return {};
    return "Not written: " + file.fileName()
           + " holds more than that, and all of it would be lost, while only a part is to change. Read it "
             "with "
             "read_file, then write its whole text as it is to be.";
}

} // namespace orvane
