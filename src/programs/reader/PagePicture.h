// A small picture of a document's first page, for people to recognise it by.
#pragma once

#include <QImage>

namespace orvane::PagePicture {

// At most this large; null if there is no picture.
QImage of(const QString& path, QSize most);

} // namespace orvane::PagePicture
