// Puts a letter into an e-mail of its own, and reads the one that is answered. Main thread.
//
//     co_return co_await email.put(letter, OpenEmail::Author::orvane, scope);
#pragma once

#include "letters/LetterTools.h"
#include "screen/FieldWriter.h"
#include "screen/OwnEmail.h"

namespace orvane {

class OpenEmail {
public:
    OpenEmail(Clock& clock, ScreenSession& screen, FieldWriter& writer)
        : m_clock(clock), m_screen(screen), m_writer(writer), m_own(clock, screen) {}

    enum class Author { orvane, person };
    // Says what stands in the e-mail now, or gives the model the letter to go on with.
    Task<ToolResult> put(LetterTools::Letter letter, Author author, RequestScope scope);

    // Opens it before the letter is there.
    Task<> makeRoom(RequestScope scope);

    // Whether the e-mail that was written can still be seen; the request's task then knows how it is sent.
    Task<bool> findsWritten(RequestScope scope);

    // The person is writing one themselves.
    Task<bool> isBegunByPerson(RequestScope scope);
    // Of the one into which the letter would go; empty where none is open.
    Task<QString> subject(RequestScope scope);

    // The letters above an answer that is being written.
    Task<std::optional<Understanding::Material>> answered(RequestScope scope);

private:
    using Element = ScreenSnapshot::Element;

    Task<SnapshotPointer> look(RequestScope scope);
    Task<std::optional<QString>> fill(Element field, QString text, RequestScope scope,
                                      FieldWriter::Old old = FieldWriter::Old::replaced);
    Task<bool> holds(Element field, QString text, RequestScope scope);

    Clock& m_clock;
    ScreenSession& m_screen;
    FieldWriter& m_writer;
    OwnEmail m_own;
};

} // namespace orvane
