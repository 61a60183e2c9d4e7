// What the hand does in one frame.
#pragma once

#include <QPointF>

namespace orvane {

struct PhantomGesture {
    enum class Kind {
        none,
        // The pointer follows the hand.
        move,
        // So it does, with the button held.
        dragHold,
        // A region of the screen is being framed.
        contextSelect,
        // Once, in the frame in which it happens.
        click,
        confirm,
    };

    Kind kind = Kind::none;
    // The middle of the palm; nothing but (0, 0) without a gesture.
    QPointF position;

    bool movesCursor() const {
        return kind == Kind::move || kind == Kind::dragHold || kind == Kind::contextSelect;
    }
    bool operator==(const PhantomGesture&) const = default;
};

} // namespace orvane
