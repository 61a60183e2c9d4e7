// A model that is to add a line to a file often writes that line alone, and all others would be gone.
#pragma once

#include "request/RequestScope.h"

namespace orvane::LostLines {

// The lines of the text file that the new text does not hold. None for a new file, and where it is no text.
std::vector<QString> of(const QString& path, const QString& text);

// Said once, where something is to be added and most of what the file holds would be lost.
std::optional<QString> doubt(const QString& path, const QString& text, const RequestScope& scope);

} // namespace orvane::LostLines
