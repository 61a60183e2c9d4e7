// The smallest changes that turn one text into another, word by word. What stands between them keeps its format.
#pragma once

#include <QString>

#include <vector>

namespace orvane {

struct TextChange {
    // Stands for a picture or a footnote in a text.
    static constexpr QChar object{0xFFFC};
    // In the old text.
    qsizetype start = 0, length = 0;
    QString text{};

    friend bool operator==(const TextChange&, const TextChange&) = default;
};
// From first to last. A picture or footnote in the old text, which the new one cannot name, stays.
std::vector<TextChange> changes(const QString& old, const QString& wanted);

} // namespace orvane
