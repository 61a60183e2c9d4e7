/*
 * Turns a file into a short description of its kind and its text. FileText::read looks up the
 * reader that suits the path, lets anyKind call it, tidies the result and refuses it if no text is
 * left. Failure travels as an empty optional through the small functions here, so a file that
 * cannot be opened and one that cannot be parsed look the same to the caller. Pictures are decoded
 * by Qt or else by libheif before their text is recognised. FileText::picture shares these
 * decoders, while FileText::sheets goes straight to the table readers.
 */
#include "FileText.h"

#include "PDFText.h"
#include "TextRecognition.h"
#include "base/Files.h"
#include "base/HTMLText.h"
#include "base/Text.h"
#include "formats/CSV.h"
#include "formats/FileKind.h"
#include "formats/Office.h"
#include "formats/OldWord.h"
#include "formats/PlainText.h"
#include "formats/RichText.h"
#include "formats/ZipReader.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QRegularExpression>

#include <algorithm>

#include <libheif/heif.h>

namespace orvane {

namespace {

// Limits recognition in PDFs and in faxes alike. Pages of a PDF with usable text of their own do
// not count towards it and are read beyond it too.
constexpr int recognizedPages = 40;
constexpr qsizetype rowsOfSheet = 3000;

using Result = std::optional<FileText>;

// 1 gives "1 page", while 0 and 3 give "0 pages" and "3 pages". It suits only words whose plural
// is a plain "s".
QString counted(qsizetype count, const QString& what) {
    return QString::number(count) + " " + what + (count == 1 ? "" : "s");
}

Result named(const QString& kind, const std::optional<QString>& text) {
    return text ? Result({kind, *text}) : std::nullopt;
}

// Takes an optional, so that a failed read or a preview missing from an archive can be passed in
// unchecked.
Result pdf(const std::optional<QByteArray>& bytes) {
    auto pdf = bytes ? PDFText::read(*bytes, recognizedPages) : std::nullopt;
    return pdf ? Result({"PDF, " + counted(pdf->pages, "page"), pdf->text}) : std::nullopt;
}

// Reads a phone's photo, turned upright.
QImage heif(const QByteArray& bytes) {
    // The context frees itself, but the handle and the image are plain pointers. An early return
    // after decoding would leak them.
    std::unique_ptr<heif_context, decltype(&heif_context_free)> context(heif_context_alloc(),
                                                                        heif_context_free);
    heif_image_handle* handle = nullptr;
    heif_image* image = nullptr;
    auto isFine = [](heif_error error) { return error.code == heif_error_Ok; };
    QImage picture;
    // Each step needs what the one before it produced, and the first failure stops the chain. The
    // context refers to `bytes` without copying them, so they must stay in place until it is
    // freed.
    if (isFine(heif_context_read_from_memory_without_copy(context.get(), bytes.data(), size_t(bytes.size()),
                                                          nullptr))
        && isFine(heif_context_get_primary_image_handle(context.get(), &handle))
        && isFine(
            heif_decode_image(handle, &image, heif_colorspace_RGB, heif_chroma_interleaved_RGB, nullptr))) {
        int stride = 0;
        auto* dots = heif_image_get_plane_readonly(image, heif_channel_interleaved, &stride);
        auto width = heif_image_get_width(image, heif_channel_interleaved);
        auto height = heif_image_get_height(image, heif_channel_interleaved);
        // This QImage only borrows the decoder's memory, which is released below, so the picture
        // needs a copy of its own. The stride is passed on because rows may be padded beyond three
        // bytes per dot.
        picture = QImage(dots, width, height, stride, QImage::Format_RGB888).copy();
    }
    heif_image_release(image);
    heif_image_handle_release(handle);
    return picture;
}

QImage pictureIn(QImageReader& reader) {
    // Photos of good cameras have more pixels than fit into the sandbox's memory, and text needs fewer.
    constexpr int mostDots = 3500;
    // A format that cannot tell its size before decoding gives -1 by -1, which does not count as
    // huge.
    auto size = reader.size();
    bool isHuge = std::max(size.width(), size.height()) > mostDots;
    // 7000 by 5000 dots become 3500 by 2500. The empty size turns scaling off again, since one
    // reader serves several pages of different sizes.
    reader.setScaledSize(isHuge ? size.scaled(mostDots, mostDots, Qt::KeepAspectRatio) : QSize());
    reader.setAutoTransform(true);
    // In megabytes, and for the whole process rather than this reader alone.
    QImageReader::setAllocationLimit(600);
    return reader.read();
}

std::optional<QString> textInPicture(std::optional<QByteArray> bytes) {
    if (!bytes) return {};
    QBuffer buffer(&*bytes);
    QImageReader reader(&buffer);
    // Faxes have several pages in one file.
    int pages = reader.format() == "tiff" ? std::clamp(reader.imageCount(), 1, recognizedPages) : 1;
    // The first page is decoded ahead of the others, because it shows whether the file is a
    // picture at all and whether libheif has to step in.
    auto first = pictureIn(reader);
    if (first.isNull()) first = heif(*bytes);
    if (first.isNull()) return {};
    // Page 0 gives away the picture already decoded, so its memory is not held twice. Any other
    // number just moves the reader one image on, so pages must be asked for once each and in
    // ascending order.
    auto picture = [&](size_t page) {
        if (page == 0) return std::exchange(first, {});
        return reader.jumpToNextImage() ? pictureIn(reader) : QImage();
    };
    std::vector<QString> texts;
    // A page without a result gets a notice in its place instead of vanishing from the text.
    for (const auto& text : TextRecognition::recognizeAll(size_t(pages), picture))
        texts.push_back(text.value_or(TextRecognition::noTime));
    return Text::joined(texts, "\n\n");
}

// Pages, Numbers and Keynote documents contain a preview, which is all that other programs can read.
Result iWork(const QString& path, const QString& kind) {
    auto archive = ZipReader::open(path);
    // The document may be a folder or a single archive. This hides the difference, and a part that
    // is missing comes back empty.
    auto part = [&](const QString& name) {
        if (QFileInfo(path).isDir()) return Files::read(path + "/" + name);
        return archive ? archive->data(name) : std::nullopt;
    };
    // The PDF goes first because it can hold all pages. The pictures show one page, which the kind
    // then tells the reader.
    if (auto preview = pdf(part("QuickLook/Preview.pdf"))) return Result({kind, preview->text});
    for (auto name : {"preview.jpg", "QuickLook/Thumbnail.jpg", "preview-web.jpg"}) {
        if (auto text = textInPicture(part(name)))
            return Result({kind + " (first page only, from its preview)", *text});
    }
    return {};
}

std::optional<QString> richText(const QString& path) {
    // Rich text with attachments is a folder, and its text lies in TXT.rtf.
    auto bytes = Files::read(QFileInfo(path).isDir() ? path + "/TXT.rtf" : path);
    return bytes ? RichText::read(*bytes) : std::nullopt;
}

// Many programs write rich text under the name of a Word document.
std::optional<QString> oldWord(const QString& path) {
    auto bytes = Files::read(path);
    if (!bytes) return {};
    auto text = OldWord::read(*bytes);
    return text ? text : RichText::read(*bytes);
}

std::optional<QString> webPage(const QString& path) {
    auto bytes = Files::read(path);
    auto html = bytes ? HTMLText::decoded(*bytes) : std::nullopt;
    if (!html && bytes) html = PlainText::decoded(*bytes);
    if (!html) return {};
    // A page saved from the web has much around its text. One written by a word processor has not.
    static const QRegularExpression ofTheWeb("<(article|main|footer|form|iframe)\\b",
                                             QRegularExpression::CaseInsensitiveOption);
    return html->contains(ofTheWeb) ? HTMLText::readable(*html) : HTMLText::document(*html);
}

// The text as it is. The kind tells people the number of rows and the columns.
Result delimitedTable(const QString& path) {
    auto text = PlainText::read(path);
    if (!text) return {};
    static const QRegularExpression lineEnd("\\R");
    auto lines = text->split(lineEnd, Qt::SkipEmptyParts);
    // The first line that is not empty counts as the header, not as a row: five such lines make "4
    // rows", and an empty file makes 0 rather than -1.
    auto header = lines.isEmpty() ? QString() : Text::first(lines.front(), 300);
    return FileText{"table, " + QString::number(std::max<qsizetype>(0, lines.size() - 1))
                        + " rows; columns: " + header,
                    *text};
}

// A document in a single XML file. Any other XML is shown as it is.
Result flatDocument(const QString& path) {
    auto bytes = Files::read(path);
    auto document = bytes ? Office::flat(*bytes) : std::nullopt;
    // The word "text" has a meaning here: FileText::read compares the kind with it and leaves the
    // characters of such a file uncomposed.
    return document ? Result({document->kind, document->text}) : named("text", PlainText::read(path));
}

Result anyKind(const QString& path) {
    using Reader = FileKind::Reader;
    const auto& kind = FileKind::of(path);
    // Adds the number of parts to the kind, as in ", 1 sheet" or ", 12 slides".
    auto counting = [&](const std::optional<Office::Pages>& parts, const char* what) {
        return parts ? Result({kind.name + ", " + counted(parts->count, what), parts->text}) : std::nullopt;
    };
    // Has no default case, so that compilers can warn when a new Reader is not handled here.
    switch (kind.reader) {
    case Reader::text:
        return named(kind.name, PlainText::read(path));
    case Reader::delimited:
        return delimitedTable(path);
    case Reader::webPage:
        return named(kind.name, webPage(path));
    case Reader::flatDocument:
        return flatDocument(path);
    case Reader::pdf:
        return pdf(Files::read(path));
    case Reader::word:
        return named(kind.name, Office::word(path));
    case Reader::oldWord:
        return named(kind.name, oldWord(path));
    case Reader::richText:
        return named(kind.name, richText(path));
    case Reader::workbook:
        return counting(Office::workbook(path, rowsOfSheet), "sheet");
    case Reader::slides:
        return counting(Office::slides(path), "slide");
    case Reader::openDocument:
        return named(kind.name, Office::openDocument(path));
    case Reader::book:
        return named(kind.name, Office::epub(path));
    case Reader::preview:
        return iWork(path, kind.name);
    case Reader::picture:
        return named(kind.name + " (its text, recognised)", textInPicture(Files::read(path)));
    case Reader::none:
        return {};
    }
    return {};
}

} // namespace

// Emptiness is checked last, on the tidied text, because callers rely on `text` never being empty.
std::optional<FileText> FileText::read(const QString& path) {
    auto document = anyKind(path);
    if (document) document->text = PlainText::tidied(document->text);
    // Some programs write accents as separate characters. Plain text stays as it is, because somebody may edit it.
    if (document && document->kind != "text") document->text = Text::composed(document->text);
    return document && !document->text.isEmpty() ? document : std::nullopt;
}

QImage FileText::picture(const QString& path) {
    QImageReader reader(path);
    // The content decides, so a picture with the wrong ending still opens. The file is read a
    // second time, for libheif, only if Qt gets no picture from it.
    reader.setDecideFormatFromContent(true);
    auto picture = pictureIn(reader);
    auto bytes = picture.isNull() ? Files::read(path) : std::nullopt;
    return bytes ? heif(*bytes) : picture;
}

std::vector<Sheet> FileText::sheets(const QString& path, qsizetype rowLimit) {
    // The row limit goes to workbooks only; CSV::read is called without it. A delimited file gives
    // one sheet, or none if it cannot be read.
    if (FileKind::of(path).reader != FileKind::Reader::delimited) return Office::sheets(path, rowLimit);
    auto table = CSV::read(path);
    return table ? std::vector{*std::move(table)} : std::vector<Sheet>();
}

} // namespace orvane
