// Writes Word documents, which Pages and LibreOffice open as well.
#pragma once

#include <QByteArray>
#include <QString>

namespace orvane::Docx {

// The text as Markdown.h reads it, a paragraph for each line.
QByteArray make(const QString& text);

// Text as XML takes it. What XML cannot hold is left out.
QString escape(const QString& text);
// Goes before every part of an Office document.
extern const QString xmlDeclaration;

} // namespace orvane::Docx
