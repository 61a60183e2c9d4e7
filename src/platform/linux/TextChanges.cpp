/*
 * Cuts both texts into words and single characters and finds the longest series of parts that they
 * share, with a table filled from the end. A walk from the start then keeps the shared parts and
 * collects what lies between them as changes.
 */
#include "platform/linux/TextChanges.h"

#include <algorithm>

namespace orvane {

// Words and the characters between them.
static std::vector<QStringView> parts(QStringView text) {
    std::vector<QStringView> all;
    for (qsizetype start = 0, end = 0; start < text.size(); start = end) {
        while (end < text.size() && text[end].isLetterOrNumber()) ++end;
        // A character that is no letter or number becomes a part of its own: "a, b" gives "a",
        // ",", " " and "b".
        end = std::max(end, start + 1);
        all.push_back(text.sliced(start, end - start));
    }
    return all;
}

std::vector<TextChange> changes(const QString& old, const QString& wanted) {
    auto before = parts(old), after = parts(wanted);
    auto rows = before.size(), columns = after.size();
    // How many parts the texts have in common from here to the end. Not for very long texts.
    constexpr size_t mostPairs = 4'000'000;
    // Without the table, old parts are removed until one equals the next wanted part. The result
    // is still the wanted text.
    bool isCompared = rows * columns <= mostPairs;
    std::vector<quint32> common(isCompared ? (rows + 1) * (columns + 1) : 0);
    auto at = [&](size_t row, size_t column) -> quint32& { return common[row * (columns + 1) + column]; };
    for (auto row = isCompared ? rows : 0; row-- > 0;) {
        for (auto column = columns; column-- > 0;)
            at(row, column) = before[row] == after[column]
                                  ? at(row + 1, column + 1) + 1
                                  : std::max(at(row + 1, column), at(row, column + 1));
    }

    std::vector<TextChange> all;
    TextChange now;
    auto goOn = [&](qsizetype kept) {
        // Places count in the old text, so new text does not move them: "a b" to "a c" gives start
        // 2, length 1, text "c".
        auto next = now.start + now.length + kept;
        if (now.length > 0 || !now.text.isEmpty()) all.push_back(now);
        now = {.start = next};
    };
    for (size_t row = 0, column = 0; row < rows || column < columns;) {
        if (row < rows && column < columns && before[row] == after[column]) {
            goOn(before[row++].size());
            ++column;
        } else if (row < rows && before[row].front() == TextChange::object) {
            goOn(before[row++].size());
        } else if (row == rows
                   || (column < columns && isCompared && at(row, column + 1) > at(row + 1, column))) {
            now.text += after[column++];
        } else {
            now.length += before[row++].size();
        }
    }
    goOn(0);
    return all;
}

} // namespace orvane
