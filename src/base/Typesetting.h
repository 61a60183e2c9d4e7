// What stands above or below its line, in the signs themselves: plain text has one line, on which "10" and a raised "6"
// would be 106.
//
//     Typesetting::written("6", Typesetting::Position::above, "10")     // "⁶"
#pragma once

#include <QString>

namespace orvane::Typesetting {

enum class Position { above, below };
// `before` was written already.
QString written(const QString& text, Position position, QStringView before);
// On a page, of which some more is known: "$19" and a raised "99" are a price, "1" and "/2" a half.
QString written(const QString& text, Position position, QStringView before, QStringView after);

} // namespace orvane::Typesetting
