// Replaces the text in a field of another app, and checks the result. First sets the text directly, then pastes in the
// background, and brings the app to the front only if neither works. Never presses Return. Main thread.
//
//     auto result = co_await writer.fill(12, "Hello", scope);        // [12] on the look that the model was shown
//     if (!result.deeds.contains(Deed::text)) …
#pragma once

#include "screen/DateWriter.h"
#include "screen/ListChoice.h"
#include "screen/TextInserter.h"

namespace orvane {

class FieldWriter {
public:
    FieldWriter(Platform computer, Clock& clock, ScreenSession& screen)
        : inserter(computer, clock, screen),
          lists(computer, clock, screen),
          dates(computer, clock, screen),
          m_permissions(computer.permissions),
          m_clock(clock),
          m_screen(screen) {}

    TextInserter inserter;
    ListChoice lists;
    DateWriter dates;

    // Returns a sentence for the model that says what the field shows now. Fails if nothing was typed.
    Task<ToolResult> fill(int number, QString text, RequestScope scope);
    // The same for an element of another look. The old text may also stay, below the new one.
    enum class Old { replaced, keptBelow };
    Task<ToolResult> fill(int number, SnapshotPointer look, QString text, RequestScope scope,
                          Old old = Old::replaced);

    // The field that a text for the element goes to: the element may be a row or a label, in the field or around it.
    static const ScreenSnapshot::Element& fieldFor(const ScreenSnapshot::Element& element,
                                                   const ScreenSnapshot& look);

    // Whether it is among an app's tools, such as the font's size or a sheet's formula bar. Thunderbird has the recipients in a
    // toolbar, which are no tools.
    static bool isTool(const ScreenSnapshot::Element& field, const ScreenSnapshot& look);

private:
    class Filling;

    const Permissions& m_permissions;
    Clock& m_clock;
    ScreenSession& m_screen;
};

} // namespace orvane
