// Finds where messages are written: the fields of an e-mail, a chat or a comment, and the control that sends them. Reads
// off the screen what would go out, and to whom.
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
    // The controls that send or post it, and that start a call. At least one is there.
    std::optional<int> send;
    std::optional<int> call;
    bool operator==(const ComposeArea&) const = default;
};

// Labels of fields for addresses and for the subject.
extern const Phrases recipientWords;
extern const Phrases subjectWords;

// Whether it is one of the window's tools, as an address bar is. A letter's fields do not count, even in a toolbar.
bool isInToolbar(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);
// Whether people write texts in the field, and no searches, passwords or web addresses.
bool isWritingField(const ScreenSnapshot::Element& element, const ScreenSnapshot& look);
// The area that a writing field belongs to: the nearest part around it that can send. Never beyond its web page.
std::optional<ComposeArea> area(int field, const ScreenSnapshot& look);
std::vector<ComposeArea> areas(const ScreenSnapshot& look);
// Whether the area can be sent, and has fields for recipients or a subject.
bool isEmail(const ComposeArea& area, const ScreenSnapshot& look);
// Whether one of its fields has the keyboard.
bool hasKeyboard(const ComposeArea& area, const ScreenSnapshot& look);
// The e-mail that was written for the request, else the one with the keyboard, else the last one.
std::optional<ComposeArea> currentEmail(const ScreenSnapshot& look, const ScreenTask& task);
// The field with the area's message; nothing if it only has other fields.
const ScreenSnapshot::Element* messageField(const ComposeArea& area, const ScreenSnapshot& look);
// The control that opens a new message; nothing if there is none.
const ScreenSnapshot::Element* composeControl(const ScreenSnapshot& look);

// Whether the button submits a form, whatever its label says: "Continue" does, below a message or a name on a web page.
bool handsIn(const ScreenSnapshot::Element& button, const ScreenSnapshot& look);
// Browsers and mail programs draw settings and address books as pages, "about:addressbook". Texts there stay there.
bool isInPageOfApp(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);
// Whether the control belongs to a form that asks who writes, and that goes only to the page itself.
bool isContactForm(int send, const ScreenSnapshot& look);

// Whether it is a button without a name beside a message field: it may send.
bool isUnnamedBesideWriting(int element, const ScreenSnapshot& look);

// The line for a control that was ticked, chosen or set; empty for all others.
QString choice(const ScreenSnapshot::Element& element);
// The file's real name: Thunderbird writes "report .pdf".
QString fileName(const QString& shown);
// Whether a text shows the file's name. Apps may cut a long one.
bool shows(const QString& fileName, const QString& text);
// How often the window shows the name, outside its text fields.
int timesShown(const QString& fileName, const ScreenSnapshot& look);

// Remembers what is written on web pages, because it may go out with a later step of a form.
void noteWritten(const ScreenSnapshot& look, ScreenTask& task);
// The draft that the control would send. What cannot be found is empty or absent.
OutboundDraft draft(int send, const ScreenSnapshot& look, SendKind kind, const ScreenTask& task);
// The folded lists and folded parts of the draft, whose contents would go along unseen.
std::vector<ScreenSnapshot::Element> folded(int send, const ScreenSnapshot& look, SendKind kind,
                                            const ScreenTask& task);
// The name of the other person in a chat, as the chat's own labels give it.
std::optional<QString> conversationName(int near, const ScreenSnapshot& look);
// The title above a conversation or a form.
std::optional<QString> heading(int near, const ScreenSnapshot& look);

// Whether the conversation is with a program, not with a person.
bool looksLikeBotConversation(int send, const ScreenSnapshot& look);

} // namespace orvane::ComposeReader
