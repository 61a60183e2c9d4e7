// A number as people write it: "1.200,75 đ", "2,5 triệu", "(300)", "12%".
#pragma once

#include <QString>

#include <optional>

namespace orvane {

class WrittenNumber {
public:
    // Nothing when the text is none: a date, a time, "12 kg".
    static std::optional<WrittenNumber> read(const QString& text);

    // The decimal mark, '.' or ','. Null when unknown: "120" has none, and "1.234" may be more than a thousand.
    QChar decimalMark() const;
    bool isAmbiguous() const;
    // `decimalMark`: the one of other numbers beside it. Without it, an ambiguous number counts as thousands.
    double value(QChar decimalMark = {}) const;

private:
    // Only digits, points and commas.
    QString m_digits;
    // Includes the sign.
    double m_factor = 1;
};

} // namespace orvane
