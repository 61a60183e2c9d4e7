// Types into the dates and times of web pages. Their parts, such as the month, take only digits from the keyboard. Main thread.
//
//     if (!dates.partsFor("05/04/2019", month, *look).empty())
//         co_return co_await dates.fill("[12]", month, look, "05/04/2019", scope);
#pragma once

#include "platform/Input.h"
#include "screen/ScreenSession.h"
#include "tools/ToolCall.h"

namespace orvane {

class DateWriter {
public:
    using Element = ScreenSnapshot::Element;

    DateWriter(Platform computer, Clock& clock, ScreenSession& screen)
        : m_computer(computer), m_clock(clock), m_screen(screen) {}

    // The field itself for one number, and all parts of its date for as many numbers. Else empty.
    static std::vector<Element> partsFor(const QString& text, const Element& field,
                                         const ScreenSnapshot& look);

    // Returns a sentence for the model that says what the parts show now. `name` is "[12]".
    Task<ToolResult> fill(QString name, Element field, SnapshotPointer look, QString text,
                          RequestScope scope);

private:
    Task<bool> type(std::vector<Element> parts, SnapshotPointer look, std::vector<QString> numbers,
                    RequestScope scope);

    Platform m_computer;
    Clock& m_clock;
    ScreenSession& m_screen;
};

} // namespace orvane
