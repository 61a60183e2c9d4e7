// A model that is to add a line to a file often writes that line alone, and all the others would be gone.
#pragma once

#include "request/RequestScope.h"

namespace orvane::LostLines {

// What the model is told, where something is to be added and most of what the file holds would be lost.
std::optional<QString> refusal(const QString& path, const QString& text, const RequestScope& scope);

} // namespace orvane::LostLines
