#include "ui/orb/NimbetGeometry.h"

#include <QLineF>

#include <algorithm>
#include <optional>

namespace orvane::NimbetGeometry {

bool isOnOrb(QPointF point, QPointF centre) {
    QPointF off = point - centre;
    return QPointF::dotProduct(off, off) <= interactiveRadius * interactiveRadius;
}

QRect frame(QPointF centre) { return QRect((centre - QPointF(side, side) / 2).toPoint(), QSize(side, side)); }

QPointF clamped(QPointF centre, const QRectF& area) {
    constexpr double margin = orbRadius + 8;
    if (area.width() <= 2 * margin || area.height() <= 2 * margin) return area.center();
    return {std::clamp(centre.x(), area.left() + margin, area.right() - margin),
            std::clamp(centre.y(), area.top() + margin, area.bottom() - margin)};
}

QPointF beside(QPointF centre, const std::vector<QRectF>& taken, const QRectF& area) {
    constexpr double away = orbRadius + 8;
    auto isFree = [&](QPointF place) {
        return std::ranges::none_of(taken, [&](const QRectF& one) {
            return one.adjusted(-orbRadius, -orbRadius, orbRadius, orbRadius).contains(place);
        });
    };
    if (isFree(centre)) return centre;
    std::vector<double> columns{centre.x()}, rows{centre.y()};
    for (const auto& one : taken) {
        columns.insert(columns.end(), {one.left() - away, one.right() + away});
        rows.insert(rows.end(), {one.top() - away, one.bottom() + away});
    }
    auto distance = [&](QPointF place) { return QLineF(centre, place).length(); };
    std::optional<QPointF> nearest;
    for (double x : columns) {
        for (double y : rows) {
            QPointF place(x, y);
            bool fits = clamped(place, area) == place && isFree(place);
            if (fits && (!nearest || distance(place) < distance(*nearest))) nearest = place;
        }
    }
    return nearest.value_or(centre);
}

QPointF defaultCentre(const QRectF& area) {
    constexpr double away = 40 + 2 * orbRadius;
    return area.topRight() + QPointF(-away, away);
}

} // namespace orvane::NimbetGeometry
