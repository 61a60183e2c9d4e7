// HTML as text, as a browser shows it: a line for each paragraph, list item, heading and row of a table, without hidden
// or struck-out text. Pages are untrusted, so the time is always in proportion to the length.
//
//     HTMLText::readable("<nav>Home</nav><p>Hello<br>World</p>")                              // "Hello\nWorld"
//     HTMLText::plain("<table><tr><td>Tea<td><td><s>£4</s> £3</table>")                        // "Tea |  | £3"
#pragma once

#include <QString>

#include <optional>

namespace orvane::HTMLText {

// The bytes of a page as text. `charset` is what the sender claims. Nothing when the bytes are not Unicode and neither
// the sender nor the page names another encoding.
std::optional<QString> decoded(const QByteArray& page, const QByteArray& charset = {});
// "&eacute;" and "&#233;" become "é". Unknown entities stay as they are.
QString decodeEntities(const QString& text);

// A piece of a page.
QString plain(const QString& html);
// The whole text of a letter or a chapter of a book, without its table of contents.
QString document(const QString& html);
// A whole page without navigation and the like; only its article if that is long.
QString readable(const QString& html);

// Whether a tag with this lower-case name opens at this "<".
bool opens(QStringView html, qsizetype at, QStringView name);

} // namespace orvane::HTMLText
