// Text as people see it. They count characters, not code units: "ế" is one, however it is encoded.
#pragma once

#include <QString>

#include <vector>

namespace orvane::Text {

// How many characters a person sees (grapheme clusters).
qsizetype length(const QString& text);
// Whether there are more than `limit` characters; reads no further than it must.
bool isLongerThan(const QString& text, qsizetype limit);
QString first(const QString& text, qsizetype count);
QString last(const QString& text, qsizetype count);
// At most `limit` characters, the last of which is "…" where something was left out.
QString shortened(const QString& text, qsizetype limit);

// The form in which texts are compared: no case, no accents ("Đã GỬI" is "da gui"), no invisible direction
// marks, no-break spaces made plain, ends trimmed.
QString fold(const QString& text);
// Each accent joined with its letter: keyboards differ in how they write an "ế".
QString composed(const QString& text);
// Lower case and composed, accents kept.
QString lower(const QString& text);

// Without blanks and tabs at the ends; line breaks stay.
QString trimmedSpaces(const QString& text);
// Shows what hides or changes visible text: "�" for controls, direction marks and invisible letters, and "[␣ × 20000]"
// for a gap that would push text out of sight. Other blanks and line breaks stay.
QString revealed(QString text);
// Without invisible letters.
QString visible(QString text);

// The runs of letters and digits; everything else separates them.
std::vector<QString> words(const QString& text);
// Whether the words of `phrase` stand next to each other, in order, among the words of `text`. Fold both for
// a comparison without case and accents.
bool hasWords(const QString& text, const QString& phrase);

QString joined(const std::vector<QString>& texts, const QString& separator);

} // namespace orvane::Text
