// What is asked again before and after acting in a window: it may have changed since the look, and the keyboard may be
// elsewhere than the model thinks.
//
//     bool isReady = co_await ScreenChecks::holdsCaret(field, *look, screen, scope);
#pragma once

#include "screen/ScreenSession.h"

namespace orvane::ScreenChecks {

// Whether typed text would land in the element.
Task<bool> holdsCaret(ScreenSnapshot::Element element, SnapshotPointer look, ScreenSession& screen,
                      RequestScope scope);

// What says what a field is for: its label, that of what it stands in, and a short text before it.
QString guardedFieldContext(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);

// The same element in a newer look, also when the app has drawn it anew since; nothing when that is not certain.
const ScreenSnapshot::Element* redrawn(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);

// Asks until the answer is yes. False when the time has passed.
Task<bool> pollUntil(Clock& clock, Duration limit, Duration pause, std::function<Task<bool>()> holds,
                     std::stop_token stop);

// What stands level with a field and says something, as the addresses do that were typed into it.
std::vector<const ScreenSnapshot::Element*> besideField(const ScreenSnapshot::Element& field,
                                                        const ScreenSnapshot& look);

// What a recipients field made of the address that was typed into it, and remembers it. `before`: what the window showed
// before the typing.
Task<std::optional<QString>> chip(ScreenSnapshot::Element field, QString text, SnapshotPointer before,
                                  ScreenSession& screen, RequestScope scope);

} // namespace orvane::ScreenChecks
