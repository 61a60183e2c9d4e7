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
    // Reports what the e-mail holds now, or gives the model the letter to fill in itself.
    Task<ToolResult> put(LetterTools::Letter letter, Author author, RequestScope scope);

    // Goes back to the e-mail that the last request left open, if the person has turned to something else since.
    Task<> returnToLeft(RequestScope scope);
    // Opens an e-mail before the letter is written.
    Task<> makeRoom(RequestScope scope);

    // Whether the written e-mail is still visible; if so, notes its Send button for the request.
    Task<bool> findsWritten(RequestScope scope);

    Task<bool> isBegunByPerson(RequestScope scope);
    // The subject of the e-mail that the letter would go into; empty if none is open.
    Task<QString> subject(RequestScope scope);

    // The text that the open e-mail answers.
    Task<std::optional<Understanding::Material>> answered(RequestScope scope);

private:
    using Element = ScreenSnapshot::Element;

    Task<std::optional<QString>> fill(Element field, QString text, RequestScope scope,
                                      FieldWriter::Old old = FieldWriter::Old::replaced);
    Task<bool> holds(Element field, QString text, RequestScope scope);

    Clock& m_clock;
    ScreenSession& m_screen;
    FieldWriter& m_writer;
    OwnEmail m_own;
};

} // namespace orvane
