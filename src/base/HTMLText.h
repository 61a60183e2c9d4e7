// HTML as text, as a browser shows it: a line for each paragraph, list item, heading and row of a table, and nothing that
// is hidden or struck out. Pages come from anybody: whatever stands in one, the time is in proportion to its length.
//
//     HTMLText::readable("<nav>Home</nav><p>Hello<br>World</p>")                              // "Hello\nWorld"
//     HTMLText::plain("<table><tr><td>Tea<td><td><s>£4</s> £3</table>")                        // "Tea |  | £3"
#pragma once

#include <QString>

#include <optional>

namespace orvane::HTMLText {

// The bytes of a page as text. `charset`: what its sender says of them. Nothing when they are no Unicode and neither the
// sender nor the page says what else they are.
std::optional<QString> decoded(const QByteArray& page, const QByteArray& charset = {});
// "&eacute;" and "&#233;" become "é". What is no character of HTML's stays as it is.
QString decodeEntities(const QString& text);

// A piece of a page.
QString plain(const QString& html);
// A letter from a word processor, a chapter of a book: all that it says, but for its table of contents.
QString document(const QString& html);
// A whole page, without navigation and the like; its article alone where it has a long one.
QString readable(const QString& html);

// Whether a tag of this name, in small letters, opens here, at a "<".
bool opens(QStringView html, qsizetype at, QStringView name);

} // namespace orvane::HTMLText
