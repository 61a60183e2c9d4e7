/*
 * Maps symbol names to a drawing and a tint, and paints these drawings with a few strokes and
 * dots. For each paint, a Pen moves the origin to the middle of the item and derives its unit and
 * line width from the shorter side, so the coordinates in paint() are fractions of the glyph's
 * radius. A change of glyph, tint or dark emits one signal, which schedules the next paint.
 */
#include "ui/theme/OrvaneVectorMark.h"

#include <QPainter>
#include <QPainterPath>

namespace orvane {

OrvaneGlyph::Match OrvaneGlyph::matching(const QString& symbol, const QColor& fallback) {
    struct Row {
        const char* symbol;
        Match match;
    };
    // The table is built once, on the first call. Symbols must match exactly, and two of them may
    // share a drawing, as both shields do. Speech and Person have no row, so only a caller that
    // sets the glyph itself gets them.
    static const Row rows[] = {
        {"gearshape.fill", {General, OrvanePalette::cyan}},
        {"gearshape.2.fill", {Automation, OrvanePalette::indigo}},
        {"waveform", {Voice, OrvanePalette::coral}},
        {"hand.raised.fill", {Gestures, OrvanePalette::amber}},
        {"checkmark.shield.fill", {Safety, OrvanePalette::emerald}},
        {"lock.shield.fill", {Safety, OrvanePalette::emerald}},
        {"network", {Privacy, OrvanePalette::cyan}},
        {"lock.fill", {Privacy, OrvanePalette::cyan}},
        {"hand.raised.square.on.square.fill", {Permissions, OrvanePalette::indigo}},
        {"cpu.fill", {Model, OrvanePalette::gold}},
        {"info.circle.fill", {About, OrvanePalette::slate}},
        {"accessibility", {Accessibility, OrvanePalette::cyan}},
        {"mic.fill", {Microphone, OrvanePalette::amber}},
        {"video.fill", {Camera, OrvanePalette::emerald}},
        {"rectangle.dashed.badge.record", {Screen, OrvanePalette::indigo}},
        {"keyboard.fill", {Keyboard, OrvanePalette::slate}},
        {"person.crop.circle.fill", {Contacts, OrvanePalette::gold}},
        {"checklist", {Reminders, OrvanePalette::amber}},
        {"calendar", {Calendars, OrvanePalette::coral}},
        {"key.fill", {Keychain, OrvanePalette::gold}},
        {"hand.thumbsup.fill", {ThumbsUp, OrvanePalette::emerald}},
        {"stop.circle.fill", {Stop, OrvanePalette::coral}},
        {"globe", {Language, OrvanePalette::cyan}},
    };
    for (const Row& row : rows) {
        if (symbol == row.symbol) return row.match;
    }
    return {Brand, fallback};
}

namespace {

// Draws in units of the glyph's radius around its centre, x to the right, y down. Angles run clockwise from
// the right; dots are measured in widths of the line.
class Pen {
public:
    Pen(QPainter& painter, QSizeF size)
        : m_painter(painter),
          m_unit(0.44 * std::min(size.width(), size.height())),
          m_line(std::max(0.115 * std::min(size.width(), size.height()), 1.35)) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(size.width() / 2, size.height() / 2);
    }

    void circle(double radius, QColor color) { ellipse(radius, radius, color); }
    void ellipse(double halfWidth, double halfHeight, QColor color) {
        QPainterPath path;
        path.addEllipse(QPointF(0, 0), halfWidth * m_unit, halfHeight * m_unit);
        stroke(path, color);
    }
    void arc(QPointF centre, double radius, double from, double to, QColor color) {
        QRectF box((centre.x() - radius) * m_unit, (centre.y() - radius) * m_unit, 2 * radius * m_unit,
                   2 * radius * m_unit);
        QPainterPath path;
        // Qt counts angles counter-clockwise, hence the minus signs: from 0 to 250 becomes a start
        // at 0 and a sweep of -250. Without the move to the start, arcTo() would also draw a line
        // from the origin to the arc.
        path.arcMoveTo(box, -from);
        path.arcTo(box, -from, from - to);
        stroke(path, color);
    }
    void lines(std::initializer_list<std::initializer_list<QPointF>> lines, QColor color,
               bool close = false) {
        QPainterPath path;
        for (const auto& line : lines) {
            // Each inner list needs at least one point, because its first is read unchecked. The
            // loop below begins with that point again, which adds no length.
            path.moveTo(*line.begin() * m_unit);
            for (QPointF point : line) path.lineTo(point * m_unit);
            // Closes every line on its own, back to its own first point.
            if (close) path.closeSubpath();
        }
        stroke(path, color);
    }
    void box(double left, double top, double right, double bottom, double corner, QColor color) {
        QPainterPath path;
        path.addRoundedRect(QRectF(QPointF(left, top) * m_unit, QPointF(right, bottom) * m_unit),
                            corner * m_unit, corner * m_unit);
        stroke(path, color);
    }
    // The size is a radius: 0.9 in an item of 20 by 20 gives 0.9 * 2.3, about 2.1. So dots keep
    // their proportion to the strokes even where the line has reached its minimum.
    void dot(QPointF at, double lines, QColor color) {
        m_painter.setPen(Qt::NoPen);
        m_painter.setBrush(color);
        m_painter.drawEllipse(at * m_unit, lines * m_line, lines * m_line);
    }

private:
    void stroke(const QPainterPath& path, QColor color) {
        // A dot drawn before leaves its brush on the painter, which would fill this path.
        m_painter.setBrush(Qt::NoBrush);
        m_painter.setPen(QPen(color, m_line, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        m_painter.drawPath(path);
    }

    QPainter& m_painter;
    double m_unit;
    double m_line;
};

} // namespace

OrvaneVectorMark::OrvaneVectorMark(QQuickItem* parent) : QQuickPaintedItem(parent) {
    connect(this, &OrvaneVectorMark::changed, this, [this] { update(); });
}

void OrvaneVectorMark::paint(QPainter* painter) {
    Pen pen(*painter, QSizeF(width(), height()));
    QColor tint = m_tint;
    // Strength scales the opacity: 0.45 on dark gives white at about 0.42. The lambda copies the
    // dark flag.
    auto ink = [dark = m_dark](double strength = 1) {
        return dark ? sRgb(1, 1, 1, 0.94 * strength) : sRgb(0, 0, 0, 0.86 * strength);
    };
    const QPointF centre(0, 0);

    // QML sets the glyph as a plain number. One that matches no case draws nothing. Within a case,
    // later calls paint over earlier ones.
    switch (OrvaneGlyph::Glyph(m_glyph)) {
    case OrvaneGlyph::Brand:
        pen.circle(1, ink(0.45));
        // Runs 250 degrees clockwise through the bottom and leaves a gap of 110 degrees centred on
        // the top.
        pen.arc(centre, 0.72, -35, 215, tint);
        pen.lines({{{0, -0.48}, {0, 0.48}}, {{-0.48, 0}, {0.48, 0}}}, ink());
        pen.dot(centre, 1.05, tint);
        break;
    case OrvaneGlyph::General:
        pen.circle(0.85, ink(0.6));
        pen.arc(centre, 0.5, 0, 250, tint);
        pen.dot(centre, 0.9, tint);
        break;
    case OrvaneGlyph::Voice:
    case OrvaneGlyph::Speech:
    case OrvaneGlyph::Microphone:
        // Each point is a bar, not a position: its x, and a height that is scaled by 0.75 both up
        // and down. The middle bar thus reaches from about -0.71 to 0.71.
        for (auto [x, height] : {QPointF(-0.62, 0.35), QPointF(-0.31, 0.72), QPointF(0, 0.95),
                                 QPointF(0.31, 0.68), QPointF(0.62, 0.35)}) {
            // Comparing with 0 is exact here, since x comes straight from the list. Only the
            // middle bar gets the tint.
            pen.lines({{{x, -0.75 * height}, {x, 0.75 * height}}}, x == 0 ? tint : ink());
        }
        break;
    case OrvaneGlyph::Gestures:
    case OrvaneGlyph::ThumbsUp:
        // The end lies beyond 360 so that the arc goes on over the top to 20 degrees, a sweep of
        // 220. With 20 as the end, it would run back the other way, through the bottom.
        pen.arc(centre, 0.92, 160, 380, tint);
        pen.lines({{{-0.45, 0.15}, {-0.08, 0.52}, {0.52, -0.25}}}, ink());
        pen.dot({0, -0.42}, 0.75, tint);
        break;
    case OrvaneGlyph::Safety:
        pen.lines({{{0, -0.96}, {0.78, -0.55}, {0.68, 0.22}, {0, 0.95}, {-0.68, 0.22}, {-0.78, -0.55}}},
                  ink(), true);
        pen.lines({{{-0.28, 0.04}, {-0.04, 0.3}, {0.34, -0.22}}}, tint);
        break;
    case OrvaneGlyph::Privacy:
    case OrvaneGlyph::Keychain:
        // The upper half of a circle. Its ends lie at -0.22, next to the top edge of the box at
        // -0.2, so the two join.
        pen.arc({0, -0.22}, 0.42, 180, 360, tint);
        pen.box(-0.64, -0.2, 0.64, 0.76, 0.25, ink());
        pen.dot({0, 0.28}, 0.85, tint);
        break;
    case OrvaneGlyph::Permissions:
    case OrvaneGlyph::Accessibility:
    case OrvaneGlyph::Automation:
        pen.circle(0.9, ink(0.65));
        pen.circle(0.46, tint);
        pen.dot(centre, 0.8, tint);
        break;
    case OrvaneGlyph::Model:
        pen.box(-0.58, -0.58, 0.58, 0.58, 0.28, ink());
        // The four pins start at 0.58, where the edges of the box are, and point outwards.
        pen.lines({{{-0.94, 0}, {-0.58, 0}},
                   {{0.58, 0}, {0.94, 0}},
                   {{0, -0.94}, {0, -0.58}},
                   {{0, 0.58}, {0, 0.94}}},
                  tint);
        pen.dot(centre, 0.95, tint);
        break;
    case OrvaneGlyph::Camera:
    case OrvaneGlyph::Screen:
        pen.box(-0.88, -0.64, 0.88, 0.64, 0.26, ink());
        pen.circle(0.34, tint);
        pen.dot({0.56, -0.34}, 0.55, tint);
        break;
    case OrvaneGlyph::Language:
        pen.circle(0.86, ink(0.65));
        // As tall as the circle but narrower, so the two touch at the top and the bottom.
        pen.ellipse(0.4, 0.86, tint);
        pen.lines({{{-0.86, 0}, {0.86, 0}}}, ink(0.7));
        break;
    case OrvaneGlyph::Stop:
        pen.circle(0.86, ink(0.65));
        pen.box(-0.36, -0.36, 0.36, 0.36, 0.12, tint);
        break;
    case OrvaneGlyph::Reminders:
    case OrvaneGlyph::Calendars:
        pen.circle(0.86, ink(0.65));
        pen.lines({{{-0.42, -0.22}, {0.42, -0.22}}, {{-0.42, 0.22}, {0.22, 0.22}}}, tint);
        break;
    case OrvaneGlyph::About:
    case OrvaneGlyph::Keyboard:
    case OrvaneGlyph::Contacts:
    case OrvaneGlyph::Person:
        pen.circle(0.86, ink(0.65));
        // In an item of 20 by 20 the radii of the two dots, 2.3 and about 1.3, add up to less than
        // the 4 between their centres, so they stay apart.
        pen.dot(centre, 1, tint);
        pen.dot({0, -0.46}, 0.55, ink());
        break;
    }
}

} // namespace orvane
