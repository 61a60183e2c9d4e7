// A small picture of a document's first page, for people to recognise it by.
#pragma once

#include <QImage>

namespace orvane::PagePicture {

// At most this large; null if there is no picture.
QImage of(const QString& path, QSize most);
// Puts white paper behind a transparent drawing.
QImage onPaper(const QImage& drawing);

} // namespace orvane::PagePicture
