// What the person's words say about a letter, and which gaps a text still has. No model and no screen is asked.
#pragma once

#include "base/Settings.h"
#include "base/Task.h"
#include "platform/Contacts.h"
#include "request/Understanding.h"

namespace orvane::LetterRequest {

// The subject that the person dictated: subject: “Leave”.
std::optional<QString> quotedSubject(const QString& words);
// The message that they dictated: a quotation of three words or more that is not the subject.
std::optional<QString> givenMessage(const QString& words);
// They quoted something that is not the subject.
bool quotesMessage(const QString& words);

// "Viết email xin nghỉ phép", "write to Lan", without a message of their own.
bool asksForLetter(const QString& words);
// The same where the request was understood; an unread understanding says nothing.
bool wantsLetter(const QString& words, const Understanding& understanding);
bool wantsSent(const QString& words, const Understanding& understanding);
bool wantsAttachment(const QString& words, const Understanding& understanding);

// "[Your Name]", "<số điện thoại>": what was to be filled in, as it stands in the text.
std::vector<QString> placeholders(const QString& text);
// What to tell a model that wants to type such a text.
std::optional<QString> gapRefusal(const QString& text);

// In whose name letters are written: as set by the person, else as on their own card.
struct Sender {
    QString name;
    std::optional<QString> phone;
    bool operator==(const Sender&) const = default;
};
Task<Sender> storedSender(const Settings& settings,
                          std::function<Task<std::optional<ContactCard>>()> ownCard);

} // namespace orvane::LetterRequest
