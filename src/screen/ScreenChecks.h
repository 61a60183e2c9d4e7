// Checks before and after acting in a window: it may have changed since the look, and the keyboard may be elsewhere.
//
//     bool isReady = co_await ScreenChecks::holdsCaret(field, *look, screen, scope);
#pragma once

#include "screen/ScreenSession.h"

namespace orvane::ScreenChecks {

// Whether typed text would land in the element.
Task<bool> holdsCaret(ScreenSnapshot::Element element, SnapshotPointer look, ScreenSession& screen,
                      RequestScope scope);

// The texts that tell what a field is for: its label, its parent's label, and a short text before it.
QString guardedFieldContext(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);

// The same element in a newer look, even if the app has redrawn it; nothing if that is not certain.
const ScreenSnapshot::Element* redrawn(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);

// Polls until `holds` is true. False when the time is up.
Task<bool> pollUntil(Clock& clock, Duration limit, Duration pause, std::function<Task<bool>()> holds,
                     std::stop_token stop);

// The named elements level with a field, such as the addresses that were typed into it.
std::vector<const ScreenSnapshot::Element*> besideField(const ScreenSnapshot::Element& field,
                                                        const ScreenSnapshot& look);

// The name that a recipient field shows for the typed address; remembers it too. `before`: the look before the typing.
Task<std::optional<QString>> chip(ScreenSnapshot::Element field, QString text, SnapshotPointer before,
                                  ScreenSession& screen, RequestScope scope);

} // namespace orvane::ScreenChecks
