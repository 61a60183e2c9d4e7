// Compares a typed text with what a field shows: apps compose accents, add direction marks and join blanks.
#pragma once

#include <QString>

namespace orvane::ReadBack {

// The form in which typed and shown texts are compared.
QString normalized(const QString& text);
inline bool isSame(const QString& one, const QString& other) { return normalized(one) == normalized(other); }

} // namespace orvane::ReadBack
