// Whether a field shows what was typed into it: apps compose accents, add marks for the direction of writing and join
// blanks, and it is still the same text.
#pragma once

#include <QString>

namespace orvane::ReadBack {

// The form in which typed and shown texts are compared.
QString normalized(const QString& text);
inline bool isSame(const QString& one, const QString& other) { return normalized(one) == normalized(other); }

} // namespace orvane::ReadBack
