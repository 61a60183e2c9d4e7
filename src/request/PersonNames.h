// The words of people's names. "Anh Minh" and "Minh" are the same person, and so are "Lan Phương" and "phuong lan".
#pragma once

#include <QString>

#include <vector>

namespace orvane::PersonNames {

// Of a name as the person says it: without forms of address, and folded. None when it means nobody.
std::vector<QString> personWords(const QString& phrase);
// Of a name as an app or a card shows it.
std::vector<QString> nameWords(const QString& text);
// Of a running text, in which names may stand anywhere: "gửi anh Minh" has no "anh".
std::vector<QString> sourceWords(const QString& text);
// "Chị Lan" is "Lan". A form of address alone stays, and so does an e-mail address.
QString normalizeRecipientPhrase(const QString& phrase);

} // namespace orvane::PersonNames
