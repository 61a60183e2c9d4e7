// A button below a question. The one that confirms has a colour, and fills up with it until it can be pressed.
import QtQuick
import Orvane

PressArea {
    id: button

    required property string title
    property var titles: [title]
    // The colour of the button that confirms.
    property color accent: "transparent"
    readonly property bool confirms: accent.a > 0
    // How much of the waiting time has passed, up to 1.
    property real progress: 1

    label: title
    implicitWidth: face.implicitWidth
    implicitHeight: 36

    contentItem: Item {}
    background: Item {
        readonly property real radius: 18

        SoftShadow {
            visible: button.confirms && button.enabled
            anchors { fill: face; topMargin: 3; bottomMargin: -3 }
            radius: 18
            blur: 8
            color: OrvaneTheme.faded(button.accent, 0.35)
        }
        Rectangle {
            visible: !button.confirms
            anchors.fill: parent
            radius: 18
            color: OrvaneTheme.faded(OrvaneTheme.ink, 0.09 + 0.05 * button.lit)
            border { width: 1; color: OrvaneTheme.faded(OrvaneTheme.ink, 0.08) }
        }
        FillingFace {
            id: face
            anchors.fill: parent
            title: button.title
            titles: button.titles
            icon: button.icon.name
            accent: !button.confirms ? "transparent"
                : button.down ? Qt.darker(button.accent, 1.15) : button.hovered && button.enabled ? Qt.lighter(button.accent, 1.08) : button.accent
            ink: button.confirms ? OrvaneTheme.dark ? "white" : OrvaneTheme.readable(button.accent) : OrvaneTheme.ink
            // Empty if the time has passed but something else is missing.
            filled: !button.confirms || (!button.enabled && button.progress >= 1) ? 0
                : button.enabled ? width : Math.max(width * button.progress, height)
            strength: 0.4
        }
    }
}
