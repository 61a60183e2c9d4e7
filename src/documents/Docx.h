// Writes Word documents, which Pages and LibreOffice open as well.
#pragma once

#include <QByteArray>
#include <QString>

namespace orvane::Docx {

// Reads the text as DocumentMarkup does. Each line becomes a paragraph.
QByteArray make(const QString& text);

// Escapes text for XML, and leaves out characters that XML cannot hold.
QString escape(const QString& text);
// Goes before every part of an Office document.
extern const QString xmlDeclaration;

} // namespace orvane::Docx
