// What the person's own words say, found without a model.
#pragma once

#include <QString>
#include <QUrl>

#include <vector>

namespace orvane::RequestWords {

// Between quotation marks, straight or curly.
std::vector<QString> quotedPhrases(const QString& words);
// Web addresses, those without a scheme too.
std::vector<QUrl> links(const QString& words);
// E-mail addresses.
std::vector<QString> emails(const QString& text);
// E-mail addresses and phone numbers: "+44 20 7946 0121", "0903 555 218".
std::vector<QString> contacts(const QString& text);
// E-mail addresses in whatever letters: "lan@exаmple.com" with a Cyrillic "а" is an address too, and another one.
std::vector<QString> emailsInAnyScript(const QString& text);
// The same but for scheme, "www." and a slash at the end.
bool isSameAddress(const QString& one, const QString& other);

// "Đọc file", "in the file": the file is to be read, not sent.
bool readsFromFile(const QString& words);
bool asksToAttach(const QString& words);
// "Add milk to the list": what is there stays.
bool asksToAdd(const QString& words);
// "And send it", "rồi gửi".
bool asksToSend(const QString& words);

} // namespace orvane::RequestWords
