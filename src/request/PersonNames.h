// Splits people's names into words. "Anh Minh" and "Minh" are the same person, and so are "Lan Phương" and "phuong lan".
#pragma once

#include <QString>

#include <vector>

namespace orvane::PersonNames {

// The words of a name as the person says it, folded and without forms of address. Empty when it means nobody.
std::vector<QString> personWords(const QString& phrase);
// The words of a name as an app or a card shows it.
std::vector<QString> nameWords(const QString& text);
// The words of a running text that may contain names: "gửi anh Minh" gives no "anh".
std::vector<QString> sourceWords(const QString& text);
// "Chị Lan" becomes "Lan". A lone form of address and an e-mail address stay as they are.
QString normalizeRecipientPhrase(const QString& phrase);

} // namespace orvane::PersonNames
