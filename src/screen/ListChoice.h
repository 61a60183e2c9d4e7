// Chooses an entry of a drop-down list without opening it. Main thread.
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

    // "which reads "Red" and offers: Red, Green." Nothing if it is no list, or its entries cannot be read.
    Task<std::optional<QString>> describe(ScreenSnapshot::Element list) const;

    // Returns a sentence for the model that says what the list shows now. `number` is the model's number for the list.
    Task<ToolResult> choose(int number, ScreenSnapshot::Element list, QString entry, RequestScope scope);

private:
    Task<bool> shows(UINode list, QString entry, Duration limit) const;
    Task<bool> typeName(UINode list, QString entry, RequestScope scope);
    Task<bool> isListOpen() const;
    Task<bool> chooseInOpen(UINode list, QString entry, RequestScope scope);

    Platform m_computer;
    Clock& m_clock;
    ScreenSession& m_screen;
};

} // namespace orvane
