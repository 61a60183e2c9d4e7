// The letter that one request writes, in whatever program: where it stands, what goes along, and what the person was shown.
//
//     auto& letter = scope->part<ScreenTask>().letter;
//     if (letter.isWritten && !letter.refusedToAttach) … propose it
#pragma once

#include "screen/ReadBack.h"
#include "screen/ScreenSnapshot.h"

#include <map>

namespace orvane {

struct Letter {
    // The Send button of the e-mail into which it is written, and whether it stands there.
    std::optional<UINode> sendButton;
    bool isWritten = false;

    // The e-mails that were opened with a recipient and a text.
    struct Begun {
        QString to;
        QString text;
    };
    std::vector<Begun> begun;

    // What a recipients field made of the addresses typed into it: "Lan Phạm" of "lan@example.com".
    std::map<QString, QString> chips;

    // The texts of letters to others of this request, each in an e-mail of its own, which no other letter may replace.
    std::vector<QString> others;
    bool isOther(const QString& body) const {
        return std::any_of(others.begin(), others.end(),
                           [text = ReadBack::normalized(body)](const QString& other) {
                               return text.contains(ReadBack::normalized(other));
                           });
    }

    // The files attached for this request: their paths by their names. And whether the person refused to pick one.
    std::map<QString, QString> attached;
    bool refusedToAttach = false;

    // The draft that the person is shown, or was last: only this one may go out.
    struct Prepared {
        QString fingerprint;
        ScreenSnapshot::Element control;
        QString site;
        // The stamps of the attached files, by their paths: some apps read them only when they send.
        std::map<QString, QString> files;
    };
    std::optional<Prepared> prepared;
};

} // namespace orvane
