// Where a request and its events belong: to the conversation, or to a region of the screen that the person framed with the
// hand and asked about.
#pragma once

#include <QRectF>
#include <QString>

#include <variant>

namespace orvane {

struct PhantomSelection {
    // Opposite corners in any order, in global points.
    QPointF originScreen;
    QPointF currentScreen;
    // The display under the first corner.
    QString displayID;
    QRectF displayBounds;
    bool isActive = false;

    QRectF rect() const { return QRectF(originScreen, currentScreen).normalized(); }
    bool isBigEnoughToMean() const { return rect().width() >= 24 && rect().height() >= 24; }
    bool operator==(const PhantomSelection&) const = default;
};

struct FromChat {
    bool operator==(const FromChat&) const = default;
};
using TaskOrigin = std::variant<FromChat, PhantomSelection>;

} // namespace orvane
