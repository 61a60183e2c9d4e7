// What a page says with the place and the look of its signs, in the signs themselves: plain text has one line, on which
// "10" and a raised "6" would be 106.
//
//     Typesetting::written("10<sup>6</sup> for <del>99</del> 79")     // "10⁶ for  79"
#pragma once

#include <QString>

namespace orvane::Typesetting {

// Powers and indices have signs of their own, the mark of a note stands in brackets, and what was struck out is gone.
// The rest of the HTML stays as it is.
QString written(const QString& html);

// The same for a text that stands above or below its line, of which `before` was written already.
enum class Position { above, below };
QString written(const QString& text, Position position, QStringView before);

} // namespace orvane::Typesetting
