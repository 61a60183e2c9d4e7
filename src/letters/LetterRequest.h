// What the person's words say about a letter, and which gaps a text still has. Uses neither model nor screen.
#pragma once

#include "base/Settings.h"
#include "base/Task.h"
#include "platform/Contacts.h"
#include "request/Understanding.h"

#include <set>

namespace orvane::LetterRequest {

// The subject that the person dictated, as in: subject: “Leave”. Else `understood`, if the understanding pass found one.
std::optional<QString> quotedSubject(const QString& words, const QString& understood = {});
// The message that the person dictated: three quoted words or more, but not the subject. Prefers the one in `about`.
std::optional<QString> givenMessage(const QString& words, const QString& about = {},
                                    const QString& understoodSubject = {});
// Whether the person quoted anything but the subject.
bool quotesMessage(const QString& words, const QString& understoodSubject = {});

// "Viết email xin nghỉ phép", "write to Lan", without a dictated message.
bool asksForLetter(const QString& words);
// These use the understanding, or only the words if the request was not understood.
bool wantsLetter(const QString& words, const Understanding& understanding);
bool wantsSent(const QString& words, const Understanding& understanding);
bool wantsAttachment(const QString& words, const Understanding& understanding);

// The names and addresses in `to` that the person said too: "Sếp Minh <minh@example.com>" gives "minh" if they said only
// "Minh".
std::set<QString> readers(const QString& to, const QString& words);
// Whether these are two letters, not one that is written again.
bool areOthers(const std::set<QString>& readers, const std::set<QString>& before);
// The readers' addresses in the person's words; none if it is unclear whose they are.
std::vector<QString> addresses(const std::set<QString>& readers, const QString& words);

// Which letter a file goes with: "write to Lan that I am late, and to Minh with my CV".
enum class FileGoes {
    withThis,
    withAnother,
    // The words name nobody else.
    withTheOnlyOne,
    unclear
};
FileGoes fileGoes(const QString& file, const std::set<QString>& readers, const QString& words,
                  const Understanding& understanding);
// The file to attach for these readers, as the person called it; an empty text if they gave no name.
std::optional<QString> fileFor(const std::set<QString>& readers, const QString& words,
                               const Understanding& understanding, bool otherHasFile);

// The gaps left to fill in, such as "[Your Name]" and "<số điện thoại>".
std::vector<QString> placeholders(const QString& text);
// The refusal for a model that wants to type a text with such gaps.
std::optional<QString> gapRefusal(const QString& text);

// The name and phone number that letters are signed with: from the settings, else from the person's own card.
struct Sender {
    static constexpr auto nameSetting = "orvane.letter.name", phoneSetting = "orvane.letter.phone";

    QString name;
    std::optional<QString> phone;
    bool operator==(const Sender&) const = default;
};
Task<Sender> storedSender(const Settings& settings,
                          std::function<Task<std::optional<ContactCard>>()> ownCard);

} // namespace orvane::LetterRequest
