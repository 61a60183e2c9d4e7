// What the hand does in one frame.
#pragma once

#include <QPointF>

namespace orvane {

struct PhantomGesture {
    enum class Kind {
        none,
        // The pointer follows the hand.
        move,
        // The pointer follows with the button held.
        dragHold,
        // The hand frames a region of the screen.
        contextSelect,
        // Reported once, in the frame in which it happens.
        click,
        confirm,
    };

    Kind kind = Kind::none;
    // The middle of the palm. (0, 0) without a gesture.
    QPointF position;

    bool movesCursor() const {
        return kind == Kind::move || kind == Kind::dragHold || kind == Kind::contextSelect;
    }
    bool operator==(const PhantomGesture&) const = default;
};

} // namespace orvane
