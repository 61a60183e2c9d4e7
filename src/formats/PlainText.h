// Files that are nothing but text, however it is stored.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace orvane::PlainText {

// Nothing when it is no text. Throws an Error when it is larger than what people read.
std::optional<QString> read(const QString& path);

// Recognises UTF-16 and UTF-8, and otherwise guesses which old encoding it is. Nothing when it is not text.
std::optional<QString> decoded(const QByteArray& bytes);

// Without blanks at the ends of lines, and never more than one empty line.
QString tidied(const QString& text);

} // namespace orvane::PlainText
