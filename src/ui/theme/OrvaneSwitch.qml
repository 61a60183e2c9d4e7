// A switch in the desktop's scheme. The text beside it says what it is for.
import QtQuick
import QtQuick.Templates as T
import Orvane

T.Switch {
    id: control

    required property string label
    readonly property bool dark: OrvaneTheme.dark

    implicitWidth: 40
    implicitHeight: 24
    hoverEnabled: true
    opacity: enabled ? 1 : 0.45
    Accessible.name: label
    // By default, a screen reader moves the switch without sending `toggled`.
    Accessible.onPressAction: turn()
    Accessible.onToggleAction: turn()
    function turn() {
        toggle()
        toggled()
    }

    indicator: Rectangle {
        width: 40
        height: 24
        radius: 12
        color: control.checked ? OrvanePalette.indigo : OrvaneTheme.faded(OrvaneTheme.ink, control.hovered ? 0.24 : 0.18)
        Behavior on color { ColorAnimation { duration: 120 } }

        Rectangle {
            x: 2 + control.visualPosition * 16
            y: 2
            width: 20
            height: 20
            radius: 10
            color: "white"
            Behavior on x { enabled: !control.pressed; Quick {} }
        }
        Rectangle {
            visible: control.visualFocus
            anchors { fill: parent; margins: -3 }
            radius: 15
            color: "transparent"
            border { width: 1.5; color: OrvaneTheme.faded(OrvaneTheme.listening, 0.8) }
        }
    }
}
