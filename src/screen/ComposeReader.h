// Finds where messages are written: the fields of an e-mail, a chat or a comment, with the control that sends them; and
// reads off the screen what would go out, to whom, and whether it went.
//
//     auto draft = ComposeReader::draft(sendButton, *look, SendKind::message, scope->part<ScreenTask>());
#pragma once

#include "safety/OutboundDraft.h"
#include "screen/Judge.h"
#include "screen/ScreenTask.h"

namespace orvane::ComposeReader {

struct ComposeArea {
    // Numbers of its fields, in reading order.
    std::vector<int> fields;
    // What sends or posts it, and what starts a call; at least one is there.
    std::optional<int> send;
    std::optional<int> call;
    bool operator==(const ComposeArea&) const = default;
};

// Labels of fields for addresses and for the subject.
extern const Phrases recipientWords;
extern const Phrases subjectWords;

// It stands among a window's tools, as address bars do; some mail programs keep the rows of a letter there too.
bool isInToolbar(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);
// A field in which people write, as opposed to search, sign in or give an address.
bool isWritingField(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);
// The one to which a writing field belongs: what stands around it and can send. Never beyond its web page.
std::optional<ComposeArea> area(int field, const ScreenSnapshot& look);
// All of a window, each once.
std::vector<ComposeArea> areas(const ScreenSnapshot& look);
// It has fields for addresses or a subject, and can be sent.
bool isEmail(const ComposeArea& area, const ScreenSnapshot& look);
// The one that was written for the request, else the one with the keyboard, else the last one.
std::optional<ComposeArea> currentEmail(const ScreenSnapshot& look, const ScreenTask& task);
// The field with its message; nothing when it has only others.
const ScreenSnapshot::Element* messageField(const ComposeArea& area, const ScreenSnapshot& look);
// What opens a new message; nothing when none is there.
const ScreenSnapshot::Element* composeControl(const ScreenSnapshot& look);

// Whatever its label says: "Continue" below a message on a web page, or below who the person is, hands that in, whoever wrote it
// there and when.
bool handsIn(const ScreenSnapshot::Element& button, const ScreenSnapshot& look);
// It belongs to a form that asks who writes, and has no recipient but the page itself.
bool isContactForm(int send, const ScreenSnapshot& look);

// A button that says nothing, next to where a message is written: it may send.
bool isUnnamedBesideWriting(int element, const ScreenSnapshot& look);

// A file's name as it is: Thunderbird writes "report .pdf".
QString fileName(const QString& shown);
// Whether a text shows the file's name, or as much of a long one as apps do.
bool shows(const QString& fileName, const QString& text);
// In how many places the window does, outside its text fields.
int timesShown(const QString& fileName, const ScreenSnapshot& look);

// Remembers what is written on web pages: it may go out with a later step of theirs.
void noteWritten(const ScreenSnapshot& look, ScreenTask& task);
// What the control would send. What cannot be found is empty or absent.
OutboundDraft draft(int send, const ScreenSnapshot& look, SendKind kind, const ScreenTask& task);
// The lists and parts of it that are folded: what stands there goes along unseen.
std::vector<ScreenSnapshot::Element> folded(int send, const ScreenSnapshot& look, SendKind kind,
                                            const ScreenTask& task);
// With whom the chat is, as its own labels say it.
std::optional<QString> conversationName(int near, const ScreenSnapshot& look);
// The title above a conversation or a form.
std::optional<QString> heading(int near, const ScreenSnapshot& look);

// The conversation is with a program and not with a person.
bool looksLikeBotConversation(int send, const ScreenSnapshot& look);

} // namespace orvane::ComposeReader
