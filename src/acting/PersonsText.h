// What the person wrote in a field: a model that errs must not replace a document with one line.
#pragma once

#include "screen/ScreenTask.h"

#include "request/RequestScope.h"

namespace orvane::PersonsText {

// All that would be lost if the field held this text instead. Empty where that is little, and where a message is written:
// the person sees that whole before it goes.
QString lost(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
             const RequestScope& scope);

// The text of theirs that is selected whole, so that "Cut" or any letter would empty its document.
QString selected(const ScreenSnapshot& look, const RequestScope& scope);

// Before the field gets a new text: unless the person agreed to lose theirs, it stays theirs, however little of it goes at a time.
void noteReplaced(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
                  const RequestScope& scope);

} // namespace orvane::PersonsText
