// Writes PDF documents on A4 pages.
#pragma once

#include <QByteArray>
#include <QString>

namespace orvane::Pdf {

// The text as Markdown.h reads it. Needs a QGuiApplication, for its fonts; any thread. Throws an Error when it cannot be
// written.
QByteArray make(const QString& text);

} // namespace orvane::Pdf
