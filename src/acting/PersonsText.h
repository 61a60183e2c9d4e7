// The person's own text in a field. A model's mistake must not replace a document with one line.
#pragma once

#include "screen/ScreenTask.h"

#include "request/RequestScope.h"

namespace orvane::PersonsText {

// The person's text, if the new text would remove much of it. Empty in a message, which the person sees before it goes.
QString lost(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
             const RequestScope& scope);

// The person's text, if all of it is selected, so that "Cut" or any letter would delete it.
QString selected(const ScreenSnapshot& look, const RequestScope& scope);

// Call before each new text: it keeps the person's original, so that many small cuts count as one loss.
void noteReplaced(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
                  const RequestScope& scope);

} // namespace orvane::PersonsText
