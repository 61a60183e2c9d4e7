/*
 * Splits text into lines with a kind, and each line into bold and ordinary runs. Empty lines part
 * the text into blocks. Each line of a block loses its leading mark and then goes through runs(),
 * which takes out the stars. Nothing is kept between calls.
 */
#include "documents/DocumentMarkup.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

using Kind = DocumentMarkup::Line::Kind;

// "2**10" and "2 ** 10" are calculations, which would change without their stars.
static bool isPower(QStringView before, QStringView after) {
    if (before.isEmpty() || after.isEmpty()) return false;
    QChar last = before.back(), next = after.front();
    return (last.isSpace() && next.isSpace())
           || ((last.isLetterOrNumber() || last == u')') && next.isDigit());
}

std::vector<DocumentMarkup::Run> DocumentMarkup::runs(const QString& text) {
    std::vector<Run> runs;
    bool isBold = false;
    qsizetype start = 0;
    auto endRun = [&](qsizetype end) {
        if (end > start) runs.push_back({text.sliced(start, end - start), isBold});
    };
    // "Total: **42** items" gives "Total: ", a bold "42" and " items". Only an opening pair is
    // tested as a power, so the second pair in "**2**3" still ends the bold run.
    for (auto at = text.indexOf("**"); at >= 0; at = text.indexOf("**", at + 2)) {
        if (!isBold && isPower(QStringView(text).first(at), QStringView(text).sliced(at + 2))) continue;
        endRun(at);
        isBold = !isBold;
        start = at + 2;
    }
    endRun(text.size());
    // Empty text, or stars alone such as "****", comes back unchanged as one run, so a line has at
    // least one.
    return runs.empty() ? std::vector{Run{text}} : runs;
}

static DocumentMarkup::Line line(const QString& text, bool isAlone) {
    static const std::pair<const char*, Kind> marks[] = {{"### ", Kind::heading3},
                                                         {"## ", Kind::heading2},
                                                         {"# ", Kind::heading1},
                                                         {"- ", Kind::bullet},
                                                         {"* ", Kind::bullet}};
    for (const auto& [mark, kind] : marks) {
        if (!text.startsWith(mark)) continue;
        auto rest = text.sliced(qsizetype(std::strlen(mark)));
        return {kind, DocumentMarkup::runs(kind == Kind::bullet ? "• " + rest : rest)};
    }
    // "#5 is open" has no space after its "#", so it matches no mark, and even alone it stays
    // plain.
    return {isAlone && !text.startsWith('#') ? Kind::title : Kind::plain, DocumentMarkup::runs(text)};
}

std::vector<DocumentMarkup::Line> DocumentMarkup::lines(const QString& text) {
    std::vector<Line> lines;
    auto unix = QString(text).replace("\r\n", "\n");
    bool isFirst = true;
    for (const auto& block : unix.split("\n\n")) {
        auto inBlock = block.trimmed().split('\n');
        if (inBlock.front().isEmpty()) continue;
        // The flag is cleared by the first block that holds text, even one of several lines. With
        // the two conditions swapped, a later single line could become the title.
        bool isAlone = std::exchange(isFirst, false) && inBlock.size() == 1;
        for (const auto& each : inBlock) {
            auto trimmed = Text::trimmedSpaces(each);
            if (!trimmed.isEmpty()) lines.push_back(line(trimmed, isAlone));
        }
    }
    return lines;
}

} // namespace orvane
