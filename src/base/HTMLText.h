// HTML as text that people and models read. Each function passes over the page a fixed number of times, whatever
// stands in it: pages come from anybody.
//
//     HTMLText::readable("<nav>Home</nav><p>Hello<br>World</p>")      // "Hello\nWorld"
#pragma once

#include <QString>

#include <optional>

namespace orvane::HTMLText {

// The bytes of a page as text. `charset`: what its sender says of them. Nothing when they are no Unicode and neither the
// sender nor the page says what else they are.
std::optional<QString> decoded(const QByteArray& page, const QByteArray& charset = {});
// "&eacute;" and "&#233;" become "é". What is no character of HTML's stays as it is.
QString decodeEntities(const QString& text);
// Without tags; a line for each paragraph, list item, heading and table row.
QString plain(const QString& html);
// The same for a whole page, without scripts, navigation and the like; its article alone where it has a long one.
QString readable(const QString& html);

// Where the first element of this name stands that is opened and closed; the name in small letters.
struct Element {
    // Behind its opening tag, and before its closing one.
    qsizetype inner = 0, innerEnd = 0;
    qsizetype begin = 0, end = 0;
};
std::optional<Element> firstElement(QStringView html, QStringView name, qsizetype from = 0);
// Whether a tag of this name opens here, at a "<".
bool opens(QStringView html, qsizetype at, QStringView name);

} // namespace orvane::HTMLText
