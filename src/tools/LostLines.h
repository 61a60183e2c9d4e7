// A model that should add a line to a file often writes only that line, which would erase all others.
#pragma once

#include "request/RequestScope.h"

namespace orvane::LostLines {

// The lines of the text file that the new text lacks. Empty for a new file and for other kinds of files.
std::vector<QString> of(const QString& path, const QString& text);

// Warns once if something is to be added and most of the file would be lost.
std::optional<QString> doubt(const QString& path, const QString& text, const RequestScope& scope);

} // namespace orvane::LostLines
