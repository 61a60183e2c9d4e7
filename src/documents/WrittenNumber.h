// A number as people write it: "1.200,75 đ", "2,5 triệu", "(300)", "12%".
#pragma once

#include <QString>

#include <optional>

namespace orvane {

class WrittenNumber {
public:
    // Nothing when the text is none: a date, a time, "12 kg".
    static std::optional<WrittenNumber> read(const QString& text);

    // What stands before its decimals, '.' or ','; null when it does not tell: "120", and "1.234", which is a little more
    // than one or more than a thousand.
    QChar decimalMark() const;
    bool isAmbiguous() const;
    // `decimalMark`: of other numbers beside it, which tells what an ambiguous one is; a thousand when nothing does.
    double value(QChar decimalMark = {}) const;

private:
    // Only digits, points and commas.
    QString m_digits;
    // With its sign.
    double m_factor = 1;
};

} // namespace orvane
