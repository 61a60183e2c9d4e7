// The e-mail that a request may write into and attach to: one that was opened for it, an empty one, or the one that the
// person plainly means. Any other is the person's own, and a new one is opened beside it. Main thread.
//
//     auto look = co_await own.open({.readers = {"lan"}}, scope);
//     auto email = look ? OwnEmail::in(*look, letter, scope) : std::nullopt;
#pragma once

#include "screen/ComposeReader.h"
#include "screen/ScreenSession.h"

namespace orvane {

class OwnEmail {
public:
    OwnEmail(Clock& clock, ScreenSession& screen) : m_clock(clock), m_screen(screen) {}

    struct Wanted {
        // The letter's readers in the person's own words, and the addresses that the person gave; empty without any.
        std::set<QString> readers;
        std::vector<QString> addresses;
        // The text that was already written. It finds the e-mail again after a redraw.
        QString text;
        // The request is about the e-mail that the person has open, and writes no new one.
        bool isThere = false;
    };

    // Whether it is the subject of an answer or a forwarded letter: "Re: Report".
    static bool goesOn(const QString& subject);

    // The request's e-mail in a window; nothing if all e-mails there are the person's own.
    static std::optional<ComposeReader::ComposeArea> in(const ScreenSnapshot& look, const Wanted& letter,
                                                        const RequestScope& scope);
    // Whether the person has begun an e-mail in the window, even if it only has a recipient.
    static bool isBegunByPerson(const ScreenSnapshot& look, const RequestScope& scope);
    // Finds the request's e-mail or opens a new one; nothing on failure. Later looks keep to its window.
    Task<SnapshotPointer> open(Wanted letter, RequestScope scope);
    // Nothing when the window cannot be read.
    Task<SnapshotPointer> look(RequestScope scope, ScreenSession::WebContent content = {});

private:
    using Element = ScreenSnapshot::Element;

    Task<std::optional<Element>> composeControl(SnapshotPointer look, std::vector<ElementHandle> windows,
                                                RequestScope scope);
    Task<bool> press(Element button, RequestScope scope);
    void keepTo(const ScreenSnapshot& look, const ComposeReader::ComposeArea& email,
                std::vector<ElementHandle> windows, const RequestScope& scope);

    Clock& m_clock;
    ScreenSession& m_screen;
};

} // namespace orvane
