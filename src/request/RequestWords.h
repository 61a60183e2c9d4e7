// Finds things in the person's own words without a model.
#pragma once

#include <QRegularExpression>
#include <QString>
#include <QUrl>

#include <vector>

namespace orvane::RequestWords {

// Matches a quoted phrase and captures its text, which may contain quotation marks: "Your "old" bike".
constexpr auto quotation = R"(["“”„]((?:[^"“”„]|(?<=\s)["“”„](?=\S)[^"“”„]+["“”„])+)["“”„])";

// Phrases between straight or curly quotation marks.
std::vector<QString> quotedPhrases(const QString& words);
// Web addresses, also without a scheme.
std::vector<QUrl> links(const QString& words);
std::vector<QString> emails(const QString& text);
// E-mail addresses and phone numbers: "+44 20 7946 0121", "0903 555 218".
std::vector<QString> contacts(const QString& text);
// E-mail addresses in any script: "lan@exаmple.com" with a Cyrillic "а" is an address too, but a different one.
std::vector<QString> emailsInAnyScript(const QString& text);
// Ignores the scheme, "www." and a slash at the end.
bool isSameAddress(const QString& one, const QString& other);

// "Đọc file", "in the file": the file must be read, not sent.
bool readsFromFile(const QString& words);
bool asksToAttach(const QString& words);
// "Add milk to the list": the old content stays.
bool asksToAdd(const QString& words);
// "And send it", "rồi gửi".
bool asksToSend(const QString& words);

// Matches one of these expressions, as whole words in any script.
QRegularExpression wholeWords(const QString& words);
// These read a task as the understanding words it. "Could you mute it?" is an order, and becomes "mute it?".
// Whether nothing but an answer is wanted: "What is open?", "Tell what is open", "Thank the assistant".
bool isQuestion(const QString& task);
QString withoutPoliteness(const QString& task);

} // namespace orvane::RequestWords
