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
        // For whom it is, in the words of the person; empty where nobody said. And their addresses, where they gave any.
        std::set<QString> readers;
        std::vector<QString> addresses;
        // What was written for it already: a page may have drawn all anew.
        QString text;
        // Nothing new is to be written: what the person asks for happens to what they have open.
        bool isThere = false;
    };

    // Of an answer or a letter that is passed on: "Re: Report".
    static bool goesOn(const QString& subject);

    // The one in a window; nothing when all that are there are the person's.
    static std::optional<ComposeReader::ComposeArea> in(const ScreenSnapshot& look, const Wanted& letter,
                                                        const RequestScope& scope);
    // The person began one that the window shows, if only by saying to whom it goes.
    static bool isBegunByPerson(const ScreenSnapshot& look, const RequestScope& scope);
    // A look at the window that has it, opened where there was none; nothing when none came. From then on looks keep to that
    // window.
    Task<SnapshotPointer> open(Wanted letter, RequestScope scope);

private:
    using Element = ScreenSnapshot::Element;

    Task<SnapshotPointer> look(RequestScope scope, ScreenSession::WebContent content = {});
    Task<std::optional<Element>> composeControl(SnapshotPointer look, std::vector<ElementHandle> windows,
                                                RequestScope scope);
    Task<bool> press(Element button, RequestScope scope);
    void keepTo(const ScreenSnapshot& look, const ComposeReader::ComposeArea& email,
                std::vector<ElementHandle> windows, const RequestScope& scope);

    Clock& m_clock;
    ScreenSession& m_screen;
};

} // namespace orvane
