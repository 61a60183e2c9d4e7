// A model that is to add a line to a file, or to take one away, often writes that line alone, and all others would be gone.
#pragma once

#include "request/RequestScope.h"

namespace orvane::LostLines {

// What the model is told, where only a part is to change and most of what the file holds would be lost.
std::optional<QString> refusal(const QString& path, const QString& text, const RequestScope& scope);

} // namespace orvane::LostLines
