// Writes PDF documents on A4 pages.
#pragma once

#include <QByteArray>
#include <QString>

namespace orvane::Pdf {

// Reads the text as DocumentMarkup does. Needs a QGuiApplication, but any thread. Throws an Error on failure.
QByteArray make(const QString& text);

} // namespace orvane::Pdf
