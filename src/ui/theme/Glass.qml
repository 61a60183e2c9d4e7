// The plain glass behind a control: a faint tint with a hairline.
import QtQuick
import Orvane

Rectangle {
    property color tint: "white"
    // Answers the pointer: 0 at rest, up to 1 while pressed.
    property real lit: 0

    // A capsule by default.
    radius: Math.min(width, height) / 2
    color: OrvaneTheme.faded(tint, 0.1 + 0.08 * lit)
    border.width: 0.5
    border.color: Qt.rgba(1, 1, 1, 0.1 + 0.08 * lit)

    Behavior on lit { Quick {} }
}
