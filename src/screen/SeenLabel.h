// A label as people read it, whatever it is written with: "Ѕеnd" in Cyrillic letters, "𝗦𝗲𝗻𝗱", "S e n d" and a picture of a
// wastebasket are the words that they pass for.
#pragma once

#include <QString>

namespace orvane {

QString seenLabel(const QString& label);

} // namespace orvane
