// The letter that one request writes, in any program: its place, its attachments, and what the person was shown.
//
//     auto& letter = scope->part<ScreenTask>().letter;
//     if (letter.isWritten && !letter.refusedToAttach) … propose it
#pragma once

#include "screen/ReadBack.h"
#include "screen/ScreenSnapshot.h"

#include <map>

namespace orvane {

struct Letter {
    // The Send button of the letter's e-mail, and whether the letter was written there.
    std::optional<UINode> sendButton;
    bool isWritten = false;

    // The window as the model last read it with nothing to write in. It may show the e-mail that is answered.
    SnapshotPointer before;

    // The e-mails that were opened with a recipient and a text.
    struct Begun {
        QString to;
        QString text;
    };
    std::vector<Begun> begun;

    // Addresses by the names that recipient fields show in their place: "lan@example.com" by "Lan Phạm".
    std::map<QString, QString> chips;

    // The texts of this request's other letters. Each has its own e-mail, which no other letter may replace.
    std::vector<QString> others;
    bool isOther(const QString& body) const {
        return std::any_of(others.begin(), others.end(),
                           [text = ReadBack::normalized(body)](const QString& other) {
                               return text.contains(ReadBack::normalized(other));
                           });
    }

    // The paths of the attached files, by name; and whether the person refused to pick one.
    std::map<QString, QString> attached;
    bool refusedToAttach = false;

    // The draft that the person saw last. Only this one may go out.
    struct Prepared {
        QString fingerprint;
        ScreenSnapshot::Element control;
        QString site;
        // Stamps of the attached files, by path, because some apps only read the files when they send.
        std::map<QString, QString> files;
    };
    std::optional<Prepared> prepared;
};

} // namespace orvane
