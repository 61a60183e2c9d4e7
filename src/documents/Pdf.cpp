#include "documents/Pdf.h"

#include "base/Error.h"
#include "base/Text.h"
#include "documents/DocumentMarkup.h"

#include <QBuffer>
#include <QGlyphRun>
#include <QPainter>
#include <QPdfWriter>
#include <QRawFont>
#include <QTextLayout>

#include <algorithm>
#include <array>

namespace orvane {

using Kind = DocumentMarkup::Line::Kind;

namespace {

// All in points.
constexpr QSizeF page(595, 842);
constexpr QMarginsF margins(56, 64, 56, 64);
constexpr qreal afterParagraph = 10;
constexpr qreal betweenLines = 2;
constexpr qreal bodySize = 11.5;

qreal size(Kind kind) {
    switch (kind) {
    case Kind::title:
    case Kind::heading1:
        return 18;
    case Kind::heading2:
        return 14;
    case Kind::heading3:
        return 12.5;
    default:
        return bodySize;
    }
}

// Shaping joins "fi" into one glyph, and a search then no longer finds the word. So only other scripts and characters
// that combine are shaped.
enum class Signs { plain, shaped, emoji };

Signs signsAt(const QString& text, qsizetype at) {
    constexpr QChar joiner(0x200D), asEmoji(0xFE0F);
    auto c = text[at], next = at + 1 < text.size() ? text[at + 1] : QChar();
    if (c.isSurrogate() || c == joiner || c == asEmoji || next == asEmoji) return Signs::emoji;
    bool isShaped = (c.unicode() >= 0x0590 && c.unicode() < 0x1E00) || c.isMark() || next.isMark();
    return isShaped ? Signs::shaped : Signs::plain;
}

QFont font(qreal size, bool isBold, Signs signs) {
    // Inter has every Vietnamese letter. What it lacks comes from other fonts.
    QFont font("Inter");
    if (signs == Signs::emoji) font.setFamilies({"Noto Color Emoji", "Inter"});
    font.setPointSizeF(size);
    font.setBold(isBold);
    font.setStyleStrategy(signs == Signs::plain ? QFont::PreferNoShaping : QFont::PreferDefault);
    return font;
}

// Emoji are pictures in most fonts, and a PDF cannot hold such a font.
bool isOfPictures(const QRawFont& font) {
    return std::ranges::any_of(std::array{"CBDT", "COLR", "sbix", "SVG "},
                               [&](auto* table) { return !font.fontTable(table).isEmpty(); });
}

// How many lines must be on the same page from this one on, so that no line of a paragraph is alone on a page.
int keptTogether(int line, int count) {
    if (line == 0) return count == 3 ? 3 : std::min(count, 2);
    return line == count - 2 ? 2 : 1;
}

// Lays out one paragraph after the other and begins a page when the last one is full.
class Pages {
public:
    explicit Pages(QPdfWriter& writer)
        : m_writer(writer), m_painter(&writer), m_dot(writer.resolution() / 72.0) {
        if (!m_painter.isActive()) throw Error("The PDF could not be written.");
    }

    void add(const DocumentMarkup::Line& paragraph) {
        m_together.push_back(laidOut(paragraph));
        // A heading stays with the paragraph below it.
        if (!paragraph.isHeading()) write();
    }

    void finish() {
        write();
        if (!m_painter.end()) throw Error("The PDF could not be written.");
    }

private:
    using Paragraph = std::unique_ptr<QTextLayout>;

    Paragraph laidOut(const DocumentMarkup::Line& paragraph) const {
        QString text;
        QList<QTextLayout::FormatRange> formats;
        for (const auto& run : paragraph.runs) {
            // "1️⃣" would be a picture, and a search would not find the number.
            auto piece = Text::composed(run.text).remove("\uFE0F\u20E3");
            bool isBold = run.isBold || paragraph.isHeading();
            for (qsizetype start = 0, end; start < piece.size(); start = end) {
                auto signs = signsAt(piece, start);
                for (end = start + 1; end < piece.size() && signsAt(piece, end) == signs;) ++end;
                QTextCharFormat format;
                format.setFont(font(size(paragraph.kind), isBold, signs));
                formats.push_back({int(text.size() + start), int(end - start), format});
            }
            text += piece;
        }
        auto layout = std::make_unique<QTextLayout>(
            text, font(size(paragraph.kind), paragraph.isHeading(), Signs::plain), &m_writer);
        layout->setFormats(formats);
        // An address may be longer than a line.
        QTextOption wrapping;
        wrapping.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout->setTextOption(wrapping);
        layout->beginLayout();
        for (auto line = layout->createLine(); line.isValid(); line = layout->createLine())
            line.setLineWidth((page.width() - margins.left() - margins.right()) * m_dot);
        layout->endLayout();
        return layout;
    }

    void write() {
        qreal needed = 0;
        for (const auto& paragraph : m_together)
            needed += heightFrom(*paragraph, 0, paragraph == m_together.back()) + afterParagraph * m_dot;
        makeRoom(needed - afterParagraph * m_dot);
        for (const auto& paragraph : m_together) {
            for (int i = 0; i < paragraph->lineCount(); ++i) {
                makeRoom(heightFrom(*paragraph, i, true));
                auto line = paragraph->lineAt(i);
                draw(*paragraph, line);
                m_y += line.height() + betweenLines * m_dot;
            }
            m_y += (afterParagraph - betweenLines) * m_dot;
        }
        m_together.clear();
    }

    // The height of the line and those that must be on its page, or of all lines if the paragraph must not be divided.
    qreal heightFrom(const QTextLayout& paragraph, int line, bool mayBeDivided) const {
        auto count = paragraph.lineCount();
        auto last = mayBeDivided ? line + keptTogether(line, count) : count;
        qreal height = -betweenLines * m_dot;
        for (; line < last; ++line) height += paragraph.lineAt(line).height() + betweenLines * m_dot;
        return height;
    }

    void makeRoom(qreal needed) {
        auto height = (page.height() - margins.top() - margins.bottom()) * m_dot;
        if (m_y == 0 || m_y + needed <= height) return;
        m_writer.newPage();
        m_y = 0;
    }

    void draw(const QTextLayout& paragraph, const QTextLine& line) {
        QPointF place(0, m_y - line.y());
        bool hasPictures = false;
        for (const auto& signs : line.glyphRuns()) {
            if (!isOfPictures(signs.rawFont())) {
                m_painter.drawGlyphRun(place, signs);
                continue;
            }
            // As text, they would get a wrong size in all later documents.
            auto area = signs.boundingRect().toAlignedRect();
            QImage picture(area.size(), QImage::Format_ARGB32_Premultiplied);
            picture.fill(Qt::transparent);
            QPainter(&picture).drawGlyphRun(-area.topLeft(), signs);
            m_painter.drawImage(place + area.topLeft(), picture);
            hasPictures = true;
        }
        if (hasPictures) nameSigns(paragraph, line);
    }

    // Puts each emoji as invisible text over its picture, or a blank that counts as a letter. Otherwise a search, or a
    // program that reads columns, finds gaps there.
    void nameSigns(const QTextLayout& paragraph, const QTextLine& line) {
        QFont font("DejaVu Sans");
        font.setPointSizeF(bodySize);
        font.setStyleStrategy(QFont::NoFontMerging);
        m_painter.save();
        m_painter.setFont(font);
        m_painter.setPen(Qt::transparent);
        auto text = paragraph.text();
        for (int at = line.textStart(), end = at + line.textLength(), next; at < end; at = next) {
            next = paragraph.nextCursorPosition(at);
            auto signs = line.glyphRuns(at, next - at);
            if (signs.isEmpty() || !isOfPictures(signs.front().rawFont())) continue;
            constexpr QChar blank(0x2800);
            m_painter.drawText(QPointF(line.cursorToX(at), m_y + line.ascent()),
                               m_painter.fontMetrics().inFont(text[at]) ? text[at] : blank);
        }
        m_painter.restore();
    }

    QPdfWriter& m_writer;
    QPainter m_painter;
    // How many of the writer's dots a point has.
    const qreal m_dot;
    qreal m_y = 0;
    // Headings, and the paragraph below them.
    std::vector<Paragraph> m_together;
};

} // namespace

QByteArray Pdf::make(const QString& text) {
    QBuffer file;
    file.open(QBuffer::WriteOnly);
    QPdfWriter writer(&file);
    writer.setResolution(300);
    writer.setPageSize(QPageSize(page, QPageSize::Point));
    writer.setPageMargins(margins, QPageLayout::Point);
    Pages pages(writer);
    for (const auto& line : DocumentMarkup::lines(text)) pages.add(line);
    pages.finish();
    return file.data();
}

} // namespace orvane
