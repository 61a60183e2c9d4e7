// Writes raised and lowered text with signs such as "⁶". Plain text would turn "10" and a raised "6" into 106.
//
//     Typesetting::written("6", Typesetting::Position::above, "10")     // "⁶"
#pragma once

#include <QString>

namespace orvane::Typesetting {

enum class Position { above, below };
// `before` is the text in front of it.
QString written(const QString& text, Position position, QStringView before);
// With the text behind it, too: "$19" and a raised "99" are a price, "1" and "/2" a half.
QString written(const QString& text, Position position, QStringView before, QStringView after);

} // namespace orvane::Typesetting
