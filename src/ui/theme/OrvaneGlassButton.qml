// The button of the settings and the setup, in the desktop's scheme.
import QtQuick
import Orvane

PressArea {
    id: button

    required property string title
    property bool prominent
    // The button deletes something for good.
    property bool destructive
    property bool dark: OrvaneTheme.dark

    label: title
    opacity: enabled ? 1 : 0.45
    leftPadding: 14
    rightPadding: 14
    topPadding: 6
    bottomPadding: 7

    contentItem: PlainText {
        text: button.title
        font: OrvaneTheme.caption(13)
        color: button.destructive ? button.dark ? OrvaneTheme.danger : "#c02636" : button.prominent || button.dark ? "white" : Qt.rgba(0, 0, 0, 0.86)
        horizontalAlignment: Text.AlignHCenter
        Accessible.ignored: true
    }
    background: Rectangle {
        readonly property color rest: button.prominent ? OrvanePalette.indigo
            : button.dark ? Qt.rgba(1, 1, 1, 0.12) : "white"

        radius: 7
        color: button.down ? Qt.darker(rest, 1.15) : button.hovered ? Qt.lighter(rest, 1.08) : rest
        border.width: button.prominent ? 0 : 1
        border.color: button.dark ? Qt.rgba(1, 1, 1, 0.1) : Qt.rgba(0, 0, 0, 0.12)
    }
}
