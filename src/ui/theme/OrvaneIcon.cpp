/*
 * Renders an SVG from the resources with lines fitted to the icon's size and weight, then replaces
 * its colours with the icon's own. The setters share refresh(), which sets the implicit size, asks
 * for a repaint and tells of the change. The desktop icon takes a separate way and keeps the
 * colours of its drawing.
 */
#include "ui/theme/OrvaneIcon.h"

#include <QFile>
#include <QPainter>
#include <QSvgRenderer>

namespace orvane {

namespace {

constexpr double grid = 24;

QString file(const QString& name) { return ":/qt-project.org/imports/Orvane/theme/icons/" + name + ".svg"; }

// The width of the stroke on the screen.
double stroke(double size, int weight) {
    // The constant part makes small icons relatively bolder: DemiBold gives 1.56 at size 12, but
    // 2.52 at 24.
    double growth = weight >= QFont::Bold ? 0.1 : weight >= QFont::DemiBold ? 0.08 : 0.055;
    return 0.6 + size * growth;
}

// Even, so that a centred icon sits on whole pixels.
double side(double size) { return 2 * std::round(size * 0.64); }

// `colors`: at the upper left and at the lower right corner.
void draw(QPainter& painter, const QString& name, QSizeF area, double stroke,
          std::pair<QColor, QColor> colors) {
    QFile svg(file(name));
    if (!svg.open(QIODevice::ReadOnly)) return;
    double scale = std::min(area.width(), area.height()) / grid;
    QByteArray drawing = svg.readAll();
    // The painter scales the grid, so the width is divided by that scale: 1.56 on an icon 16 wide
    // becomes 2.34. Only this exact text is replaced, so a line written otherwise ignores the
    // weight.
    drawing.replace("stroke-width=\"2.4\"", "stroke-width=\"" + QByteArray::number(stroke / scale) + '"');
    QSvgRenderer renderer(drawing);

    painter.setRenderHint(QPainter::Antialiasing);
    painter.save();
    painter.scale(scale, scale);
    if (renderer.elementExists("cut")) {
        // Cuts a mark out of a filled shape, and leaves a gap around a stroke that crosses it.
        auto part = [&](const QString& id, QPainter::CompositionMode mode) {
            if (!renderer.elementExists(id)) return;
            painter.setCompositionMode(mode);
            // Without its own bounds the element would be stretched over the whole target.
            renderer.render(&painter, id, renderer.boundsOnElement(id));
        };
        part("shape", QPainter::CompositionMode_SourceOver);
        part("cut", QPainter::CompositionMode_DestinationOut);
        part("mark", QPainter::CompositionMode_SourceOver);
    } else {
        renderer.render(&painter, QRectF(0, 0, grid, grid));
    }
    painter.restore();
    // Colours only what is already drawn, keeping its opacity. This comes after restore(), so that
    // the gradient spans the area in unscaled units.
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    QLinearGradient fill(QPointF(), QPointF(area.width(), area.height()));
    fill.setColorAt(0, colors.first);
    fill.setColorAt(1, colors.second);
    painter.fillRect(QRectF(QPointF(), area), fill);
}

} // namespace

OrvaneIcon::OrvaneIcon(QQuickItem* parent) : QQuickPaintedItem(parent) { refresh(); }

bool OrvaneIcon::exists(const QString& name) { return QFile::exists(file(name)); }

void OrvaneIcon::setName(const QString& name) {
    if (std::exchange(m_name, name) != name) refresh();
}

void OrvaneIcon::setSize(double size) {
    if (std::exchange(m_size, size) != size) refresh();
}

void OrvaneIcon::setWeight(int weight) {
    if (std::exchange(m_weight, weight) != weight) refresh();
}

void OrvaneIcon::setColor(const QColor& color) {
    if (std::exchange(m_color, color) != color) refresh();
}

void OrvaneIcon::refresh() {
    setImplicitSize(side(m_size), side(m_size));
    update();
    Q_EMIT changed();
}

void OrvaneIcon::paint(QPainter* painter) {
    // Without a second colour both ends are the same, which gives a plain fill.
    draw(*painter, m_name, size(), stroke(m_size, m_weight),
         {m_color, m_secondColor.isValid() ? m_secondColor : m_color});
}

QIcon OrvaneIcon::mark() {
    QIcon icon;
    QSvgRenderer drawing(QString(":/qt-project.org/imports/Orvane/theme/mark.svg"));
    for (int side : {16, 22, 24, 32, 48, 64}) {
        QPixmap picture(side, side);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        drawing.render(&painter);
        // Painting must end before the icon takes the picture.
        painter.end();
        icon.addPixmap(picture);
    }
    return icon;
}

} // namespace orvane
