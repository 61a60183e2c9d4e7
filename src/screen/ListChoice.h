// A list that shows one of its entries, as forms have them: chooses another without opening it. Main thread.
//
//     auto result = co_await lists.choose(12, list, "Vietnam", scope);
#pragma once

#include "platform/Accessibility.h"
#include "screen/ScreenSession.h"
#include "tools/ToolCall.h"

namespace orvane {

class ListChoice {
public:
    ListChoice(Platform computer, Clock& clock, ScreenSession& screen)
        : m_computer(computer), m_clock(clock), m_screen(screen) {}

    // "which reads "Red" and offers: Red, Green." Nothing for a list that does not tell, or is none.
    Task<std::optional<QString>> describe(ScreenSnapshot::Element list) const;

    // One sentence for the model, that says what the list shows now. `number` is how the model calls it.
    Task<ToolResult> choose(int number, ScreenSnapshot::Element list, QString entry, RequestScope scope);

private:
    Task<bool> shows(UINode list, QString entry, Duration limit) const;
    Task<bool> typeName(UINode list, QString entry, RequestScope scope);

    Platform m_computer;
    Clock& m_clock;
    ScreenSession& m_screen;
};

} // namespace orvane
