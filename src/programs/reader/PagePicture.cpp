/*
 * Tries one source after another: a PDF is rendered, any other file goes to FileText, and if that
 * gives nothing, the file is opened as an archive that may hold a ready preview. A picture over
 * the limit is shrunk before it is laid on white.
 */
#include "PagePicture.h"

#include "FileText.h"
#include "formats/FileKind.h"
#include "formats/ZipReader.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>
#include <QPdfDocument>

namespace orvane {

static QImage firstPage(const QString& path, QSize most) {
    QPdfDocument document;
    if (document.load(path) != QPdfDocument::Error::None || document.pageCount() == 0) return {};
    // An A4 page of 595 by 842 points in a limit of 300 by 400 becomes 283 by 400.
    auto size = document.pagePointSize(0).scaled(most, Qt::KeepAspectRatio).toSize();
    return size.isEmpty() ? QImage() : document.render(0, size);
}

// Office programs keep a picture of the first page in the file.
static QImage ownPicture(const QString& path) {
    auto archive = ZipReader::open(path);
    if (!archive) return {};
    for (auto name : {"Thumbnails/thumbnail.png", "docProps/thumbnail.jpeg", "preview.jpg",
                      "QuickLook/Thumbnail.jpg", "preview-web.jpg"}) {
        // The first name present decides, even if its bytes are no picture.
        if (auto bytes = archive->data(name)) return QImage::fromData(*bytes);
    }
    return {};
}

QImage PagePicture::onPaper(const QImage& drawing) {
    if (drawing.isNull()) return {};
    // Four bytes a dot leave no padding between rows, and main prints the dots without a row
    // length.
    QImage paper(drawing.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, drawing);
    return paper;
}

QImage PagePicture::of(const QString& path, QSize most) {
    bool isPDF = FileKind::of(path).reader == FileKind::Reader::pdf;
    auto picture = isPDF ? firstPage(path, most) : FileText::picture(path);
    if (picture.isNull()) picture = ownPicture(path);
    if (picture.width() > most.width() || picture.height() > most.height())
        picture = picture.scaled(most, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    return onPaper(picture);
}

} // namespace orvane
