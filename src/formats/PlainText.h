// Files that are nothing but text, however it is stored.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace orvane::PlainText {

// Nothing when it is no text. Throws an Error when it is larger than what people read.
std::optional<QString> read(const QString& path);

// In UTF-16 or UTF-8 as the bytes themselves tell, else as old Vietnamese programs wrote it, whose letters are also
// those of Western ones. Nothing when it is no text.
std::optional<QString> decoded(const QByteArray& bytes);

// Without blanks at the ends of lines, and never more than one empty line.
QString tidied(const QString& text);

} // namespace orvane::PlainText
