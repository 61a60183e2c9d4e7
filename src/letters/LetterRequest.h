// What the person's words say about a letter, and which gaps a text still has. No model and no screen is asked.
#pragma once

#include "base/Settings.h"
#include "base/Task.h"
#include "platform/Contacts.h"
#include "request/Understanding.h"

#include <set>

namespace orvane::LetterRequest {

// The subject that the person dictated: subject: “Leave”. `understood` is the one that was read in other words.
std::optional<QString> quotedSubject(const QString& words, const QString& understood = {});
// The message that they dictated: a quotation of three words or more that is not the subject. Of several the one that
// `about` repeats, else the first.
std::optional<QString> givenMessage(const QString& words, const QString& about = {},
                                    const QString& understoodSubject = {});
// They quoted something that is not the subject.
bool quotesMessage(const QString& words, const QString& understoodSubject = {});

// "Viết email xin nghỉ phép", "write to Lan", without a message of their own.
bool asksForLetter(const QString& words);
// The same where the request was understood; an unread understanding says nothing.
bool wantsLetter(const QString& words, const Understanding& understanding);
bool wantsSent(const QString& words, const Understanding& understanding);
bool wantsAttachment(const QString& words, const Understanding& understanding);

// For whom a letter is: the names and addresses in `to` that the person said too. "Sếp Minh <minh@example.com>" is
// "minh" for who said only that.
std::set<QString> readers(const QString& to, const QString& words);
// Two letters, and not one that is written again.
bool areOthers(const std::set<QString>& readers, const std::set<QString>& before);
// Of the addresses in the person's words those of the readers; none where it is not certain whose they are.
std::vector<QString> addresses(const std::set<QString>& readers, const QString& words);

// With which letter a file goes: "write to Lan that I am late, and to Minh with my CV".
enum class FileGoes {
    withThis,
    withAnother,
    // The words name nobody else.
    withTheOnlyOne,
    unclear
};
FileGoes fileGoes(const QString& file, const std::set<QString>& readers, const QString& words,
                  const Understanding& understanding);
// The file that is to go with the letter to these readers, as the person called it; empty where they did not.
std::optional<QString> fileFor(const std::set<QString>& readers, const QString& words,
                               const Understanding& understanding, bool otherHasFile);

// "[Your Name]", "<số điện thoại>": what was to be filled in, as it stands in the text.
std::vector<QString> placeholders(const QString& text);
// What to tell a model that wants to type such a text.
std::optional<QString> gapRefusal(const QString& text);

// In whose name letters are written: as set by the person, else as on their own card.
struct Sender {
    static constexpr auto nameSetting = "orvane.letter.name", phoneSetting = "orvane.letter.phone";

    QString name;
    std::optional<QString> phone;
    bool operator==(const Sender&) const = default;
};
Task<Sender> storedSender(const Settings& settings,
                          std::function<Task<std::optional<ContactCard>>()> ownCard);

} // namespace orvane::LetterRequest
