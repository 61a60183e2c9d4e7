// A small picture of a document's first page, for people to recognise it by.
#pragma once

#include <QImage>

namespace orvane::PagePicture {

// No larger than this; null when there is none to be had.
QImage of(const QString& path, QSize most);

} // namespace orvane::PagePicture
