// A small text button within a line.
import QtQuick
import Orvane

PressArea {
    id: button

    property color color: OrvaneTheme.textPrimary
    property color tint: "white"

    leftPadding: 8
    rightPadding: 8
    topPadding: 3
    bottomPadding: 3
    contentItem: PlainText {
        text: button.label
        font: OrvaneTheme.caption(10.5)
        color: button.color
        Accessible.ignored: true
    }
    background: Glass { tint: button.tint; lit: button.lit + (button.tint.g < 1 ? 1 : 0) }
}
