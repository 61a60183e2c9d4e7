// Replaces what stands in a field of another app, and sees to it that it stands there: it writes, pastes behind the other
// windows, and brings the app to the front for a moment only where neither does anything. Never presses Return. Main
// thread.
//
//     auto result = co_await writer.fill(12, "Hello", scope);        // [12] on the look that the model was shown
//     if (!result.deeds.contains(Deed::text)) …
#pragma once

#include "screen/ListChoice.h"
#include "screen/TextInserter.h"

namespace orvane {

class FieldWriter {
public:
    FieldWriter(Platform computer, Clock& clock, ScreenSession& screen)
        : inserter(computer, clock, screen),
          lists(computer, clock, screen),
          m_permissions(computer.permissions),
          m_clock(clock),
          m_screen(screen) {}

    TextInserter inserter;
    ListChoice lists;

    // One sentence for the model, that says what the field shows now. It fails when nothing was typed.
    Task<ToolResult> fill(int number, QString text, RequestScope scope);
    // The same with a number of another look. What stands there may also stay, below the text.
    enum class Old { replaced, keptBelow };
    Task<ToolResult> fill(int number, SnapshotPointer look, QString text, RequestScope scope,
                          Old old = Old::replaced);

    // Where a text for the element really goes: a row or a label may stand for the field in it or around it.
    static const ScreenSnapshot::Element& fieldFor(const ScreenSnapshot::Element& element,
                                                   const ScreenSnapshot& look);

private:
    class Filling;

    const Permissions& m_permissions;
    Clock& m_clock;
    ScreenSession& m_screen;
};

} // namespace orvane
