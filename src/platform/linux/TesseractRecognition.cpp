#include "platform/linux/TesseractRecognition.h"

#include <QImage>

#include <memory>

#include <tesseract/baseapi.h>
#include <tesseract/resultiterator.h>

namespace orvane {

static std::vector<RecognisedText> read(const QByteArray& picture) {
    auto image = QImage::fromData(picture).convertToFormat(QImage::Format_Grayscale8);
    if (image.isNull()) throw Error("That is no picture.");

    // Made anew each time: it is ready in a moment, and would keep a hundred megabytes.
    tesseract::TessBaseAPI reader;
    if (reader.Init(nullptr, "vie+eng") != 0)
        throw Error("Text recognition needs the packages tesseract-ocr-vie and tesseract-ocr-eng.");
    // Texts stand all over a screen, not in the columns of a page.
    reader.SetPageSegMode(tesseract::PSM_SPARSE_TEXT);
    reader.SetImage(image.constBits(), image.width(), image.height(), 1, int(image.bytesPerLine()));
    reader.SetSourceResolution(150);
    if (reader.Recognize(nullptr) != 0) throw Error("The picture could not be read.");

    std::vector<RecognisedText> lines;
    constexpr auto line = tesseract::RIL_TEXTLINE;
    std::unique_ptr<tesseract::ResultIterator> found(reader.GetIterator());
    do {
        if (!found || found->Empty(line)) continue;
        std::unique_ptr<char[]> text(found->GetUTF8Text(line));
        int left = 0, top = 0, right = 0, bottom = 0;
        found->BoundingBox(line, &left, &top, &right, &bottom);
        auto words = QString::fromUtf8(text.get()).trimmed();
        if (words.isEmpty()) continue;
        double width = image.width(), height = image.height();
        lines.push_back(
            {words, QRectF(left / width, top / height, (right - left) / width, (bottom - top) / height)});
    } while (found && found->Next(line));
    return lines;
}

Task<std::vector<RecognisedText>> TesseractRecognition::recognise(QByteArray picture, std::stop_token stop) {
    return m_worker.run([picture = std::move(picture)] { return read(picture); }, stop);
}

} // namespace orvane
