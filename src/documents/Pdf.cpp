#include "documents/Pdf.h"

#include "base/Error.h"
#include "base/Text.h"
#include "documents/Markdown.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>
#include <QTextLayout>

#include <algorithm>
#include <deque>

namespace orvane {

using Kind = Markdown::Line::Kind;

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

// Shaping joins "fi" into one sign, in which nobody finds the word again. Only other scripts need it.
bool needsShaping(const QString& text) {
    return std::ranges::any_of(text, [](QChar c) {
        return (c.unicode() >= 0x0590 && c.unicode() < 0x1E00) || c.isSurrogate() || c.isMark();
    });
}

QFont font(qreal size, bool isBold, bool isShaped) {
    // Has every Vietnamese letter; what it lacks comes from other fonts.
    QFont font("Inter");
    font.setPointSizeF(size);
    font.setBold(isBold);
    font.setStyleStrategy(isShaped ? QFont::PreferDefault : QFont::PreferNoShaping);
    return font;
}

// Lays out one paragraph after the other and begins a page when the last one is full.
class Pages {
public:
    explicit Pages(QPdfWriter& writer)
        : m_writer(writer), m_painter(&writer), m_dot(writer.resolution() / 72.0) {
        if (!m_painter.isActive()) throw Error("The PDF could not be written.");
    }

    void add(const Markdown::Line& paragraph) {
        QString text;
        QList<QTextLayout::FormatRange> bold;
        bool isShaped = std::ranges::any_of(paragraph.runs, [](auto& run) { return needsShaping(run.text); });
        for (const auto& run : paragraph.runs) {
            auto piece = Text::composed(run.text);
            if (run.isBold && !paragraph.isHeading()) {
                QTextCharFormat format;
                format.setFont(font(size(paragraph.kind), true, isShaped));
                bold.push_back({int(text.size()), int(piece.size()), format});
            }
            text += piece;
        }
        QTextLayout layout(text, font(size(paragraph.kind), paragraph.isHeading(), isShaped), &m_writer);
        layout.setFormats(bold);
        // An address may be longer than a line.
        QTextOption wrapping;
        wrapping.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout.setTextOption(wrapping);
        layout.beginLayout();
        std::vector<QTextLine> lines;
        for (auto line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth((page.width() - margins.left() - margins.right()) * m_dot);
            lines.push_back(line);
        }
        layout.endLayout();
        // A heading stays with what it stands above.
        auto needed = lines.front().height() * (paragraph.isHeading() ? 3 : 1);
        for (auto& line : lines) {
            if (m_y > 0 && m_y + needed > height()) {
                m_writer.newPage();
                m_y = 0;
            }
            line.draw(&m_painter, {0, m_y - line.y()});
            m_y += line.height() + betweenLines * m_dot;
            needed = line.height();
        }
        m_y += (afterParagraph - betweenLines) * m_dot;
    }

    void finish() {
        if (!m_painter.end()) throw Error("The PDF could not be written.");
    }

private:
    qreal height() const { return (page.height() - margins.top() - margins.bottom()) * m_dot; }

    QPdfWriter& m_writer;
    QPainter m_painter;
    // How many of the writer's dots a point has.
    const qreal m_dot;
    qreal m_y = 0;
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
    for (const auto& line : Markdown::lines(text)) pages.add(line);
    pages.finish();
    return file.data();
}

} // namespace orvane
