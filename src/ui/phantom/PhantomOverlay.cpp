/*
 * Paints the latest sight of the camera and lets the hand appear and vanish softly. look() takes
 * in a new sight and asks for a repaint if it differs enough from the one kept; paint() first
 * moves the fade on, then draws the picture, the hand and the gesture's sign. The hand is kept
 * apart from the sight, so that it can still be drawn after the camera has lost it.
 */
#include "ui/phantom/PhantomOverlay.h"

#include "ui/theme/OrvaneTheme.h"

#include <QPainter>
#include <QPainterPath>
#include <QTimer>

#include <algorithm>

namespace orvane {

using Kind = PhantomGesture::Kind;

static constexpr QColor jointColor = sRgb(0.3, 0.85, 1), fingertipColor = sRgb(0.55, 0.98, 1),
                        boneColor = sRgb(0.2, 0.75, 1, 0.75);

PhantomOverlay::PhantomOverlay(QQuickItem* parent) : QQuickPaintedItem(parent) {
    setImplicitSize(PhantomSight::width, PhantomSight::height);
}

static bool isSameHand(const std::optional<PhantomHandFrame>& one,
                       const std::optional<PhantomHandFrame>& other) {
    // Two sights without a hand count as the same; a hand that comes or goes is a change.
    if (!one || !other) return !one && !other;
    return std::ranges::equal(one->joints, other->joints, [](const auto& joint, const auto& same) {
        return joint.isValid == same.isValid && joint.position == same.position;
    });
}

// Ignores small differences, because every camera flickers a little.
static bool looksTheSame(const PhantomSight& one, const PhantomSight& other) {
    if (!isSameHand(one.hand, other.hand) || one.gesture.kind != other.gesture.kind
        || bool(one.picture) != bool(other.picture))
        return false;
    if (!one.picture) return true;
    // Compares the green of one pixel in seven. Twelve samples that differ by more than 28 make a
    // new picture; eleven do not. The loop stops at the twelfth. Both pictures must have the same
    // size, as they share the index.
    constexpr int flicker = 28, enough = 12, step = 7;
    int changed = 0;
    for (size_t i = 0; i < one.picture->size() && changed < enough; i += step)
        changed += std::abs(qGreen((*one.picture)[i]) - qGreen((*other.picture)[i])) > flicker;
    return changed < enough;
}

void PhantomOverlay::look(PhantomSight sight) {
    // While the hand fades in, even an unchanged sight has to cause a repaint: fade() sets a timer
    // for fading out, but none for fading in.
    bool isFadingIn = sight.hand && m_fade < 1;
    // A sight that is passed over is not stored, so the next one is compared with the last
    // accepted one. Slow changes therefore add up until they count.
    if (!isFadingIn && looksTheSame(m_sight, sight)) return;
    if (sight.gesture.kind != m_sight.gesture.kind) m_sinceGesture.start();
    // A sight without a hand leaves the old one here, for fade() to remove when it has become
    // invisible.
    if (sight.hand) m_hand = sight.hand;
    m_sight = std::move(sight);
    update();
}

// Drops the hand at once, without fading it out.
void PhantomOverlay::clear() {
    m_sight = {};
    m_hand.reset();
    m_fade = 0;
    update();
}

// Fades the hand in and out by the time that has really passed.
void PhantomOverlay::fade() {
    constexpr double fadeIn = 0.2, fadeOut = 0.3;
    // The first drawing has no earlier one to measure from, so it counts as 1/120 s. The limit of
    // 0.1 s matters after a pause: the hand then starts at no more than half its strength, 0.1 /
    // 0.2, and does not jump to full.
    double passed = m_lastDraw.isValid() ? std::min(double(m_lastDraw.restart()) / 1000, 0.1) : 1.0 / 120;
    if (!m_lastDraw.isValid()) m_lastDraw.start();
    // A step of 33 ms adds 0.165 when fading in and takes away 0.11 when fading out, so a lost
    // hand is gone after about ten steps.
    m_fade =
        m_sight.hand ? std::min(m_fade + passed / fadeIn, 1.0) : std::max(m_fade - passed / fadeOut, 0.0);
    if (m_fade <= 0) m_hand.reset();
    // Without a hand, no new picture may come that would draw the next step.
    if (!m_sight.hand && m_fade > 0) QTimer::singleShot(33, this, [this] { update(); });
}

void PhantomOverlay::paint(QPainter* painter) {
    auto draw = [&] {
        // Comes before the drawing, because it sets the opacity and may remove the hand that is
        // drawn below.
        fade();
        if (m_sight.picture) {
            // The image uses the sight's memory without copying it, so it must not outlive this
            // drawing. The format ignores the fourth byte of each pixel.
            QImage picture(reinterpret_cast<const uchar*>(m_sight.picture->data()), PhantomSight::width,
                           PhantomSight::height, QImage::Format_RGB32);
            QPainterPath card;
            card.addRoundedRect(boundingRect(), 16, 16);
            painter->setRenderHint(QPainter::Antialiasing);
            painter->setPen(Qt::NoPen);
            QBrush brush(picture);
            // A brush paints one picture pixel per unit. An item twice as wide as the picture
            // needs a factor of 2, or the picture would repeat itself.
            brush.setTransform(QTransform::fromScale(width() / picture.width(), height() / picture.height()));
            painter->setBrush(brush);
            painter->drawPath(card);
        }
        // Leaves just the lambda, so a drawing without a hand is measured too.
        if (!m_hand) return;
        painter->setRenderHint(QPainter::Antialiasing);
        // Set after the picture is drawn: the hand and the sign fade, while the picture stays
        // solid.
        painter->setOpacity(m_fade);
        paintHand(*painter, *m_hand);
        paintGesture(*painter);
    };
    telemetry ? telemetry->measure(PhantomTelemetry::Stage::overlayDraw, draw) : draw();
}

void PhantomOverlay::paintHand(QPainter& painter, const PhantomHandFrame& hand) const {
    // Joints are given as parts of the picture, with y growing upwards, while the painter's y
    // grows downwards. In an item of 200 by 100, the joint (0.25, 0.75) lands at (50, 25).
    auto at = [&](int joint) { return QPointF(hand[joint].x() * width(), (1 - hand[joint].y()) * height()); };
    painter.setPen(QPen(boneColor, 2, Qt::SolidLine, Qt::RoundCap));
    // The bones come first, so that the dots cover their ends. A bone with one unknown end is left
    // out.
    for (auto [from, to] : PhantomHandTopology::bones) {
        if (hand.isValid(from) && hand.isValid(to)) painter.drawLine(at(from), at(to));
    }
    painter.setPen(Qt::NoPen);
    for (int joint = 0; joint < int(hand.joints.size()); ++joint) {
        if (!hand.isValid(joint)) continue;
        bool isTip = PhantomHandTopology::isFingertip(joint);
        painter.setBrush(isTip ? fingertipColor : jointColor);
        // Larger dots would hide the hand in such a small picture.
        double radius = isTip ? 3.25 : 1.75;
        painter.drawEllipse(at(joint), radius, radius);
    }
}

// The sign in the corner: a ring follows, a dot presses, a frame selects, a tick confirms.
void PhantomOverlay::paintGesture(QPainter& painter) const {
    auto kind = m_sight.gesture.kind;
    if (kind == Kind::none) return;
    // The disc has a radius of 14, so it stays 8 units away from the right and lower edges.
    QPointF center(width() - 22, height() - 22);
    painter.setBrush(QColor(0, 0, 0, 130));
    painter.setPen(Qt::NoPen);
    painter.drawEllipse(center, 14, 14);

    bool confirms = kind == Kind::confirm;
    painter.setPen(QPen(confirms ? OrvaneTheme::success : fingertipColor, 2, Qt::SolidLine, Qt::RoundCap));
    // The dot is the ring with its inside filled, so both are drawn by the same ellipse at the
    // end.
    bool presses = kind == Kind::dragHold || kind == Kind::click;
    painter.setBrush(presses ? QBrush(fingertipColor) : QBrush(Qt::NoBrush));
    if (kind == Kind::contextSelect) {
        painter.drawRect(QRectF(center - QPointF(6, 4.5), QSizeF(12, 9)));
    } else if (confirms) {
        painter.drawPolyline(
            QPolygonF{center + QPointF(-5, 0), center + QPointF(-1.5, 4), center + QPointF(6, -4)});
    } else {
        painter.drawEllipse(center, 5, 5);
    }
}

} // namespace orvane
