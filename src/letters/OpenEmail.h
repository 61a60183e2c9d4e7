// The e-mail that is open in the app of a request. A letter is put into it, and into a new one where none is open. Main
// thread.
//
//     co_return co_await email.put(letter, OpenEmail::Author::orvane, scope);
#pragma once

#include "letters/LetterTools.h"
#include "screen/FieldWriter.h"

namespace orvane {

class OpenEmail {
public:
    OpenEmail(Clock& clock, ScreenSession& screen, FieldWriter& writer)
        : m_clock(clock), m_screen(screen), m_writer(writer) {}

    enum class Author { orvane, person };
    // Says what stands in the e-mail now, or gives the model the letter to go on with.
    Task<ToolResult> put(LetterTools::Letter letter, Author author, RequestScope scope);

    // Opens a new one where the open one holds a letter to somebody else.
    Task<> makeRoom(RequestScope scope);

    // The letters above an answer that is being written.
    Task<std::optional<Understanding::Material>> answered(RequestScope scope);

private:
    using Element = ScreenSnapshot::Element;

    Task<SnapshotPointer> look(RequestScope scope, ScreenSession::WebContent content = {});
    Task<SnapshotPointer> open(RequestScope scope);
    Task<std::optional<Element>> composeControl(SnapshotPointer look, RequestScope scope);
    Task<std::optional<QString>> fill(Element field, QString text, RequestScope scope,
                                      FieldWriter::Old old = FieldWriter::Old::replaced);
    Task<bool> holds(Element field, QString text, RequestScope scope);

    Clock& m_clock;
    ScreenSession& m_screen;
    FieldWriter& m_writer;
};

} // namespace orvane
