// A value between two ends, in steps.
import QtQuick
import QtQuick.Templates as T
import Orvane

T.Slider {
    id: control

    required property string label

    implicitWidth: 170
    implicitHeight: 24
    snapMode: T.Slider.SnapAlways
    Accessible.name: label

    background: Rectangle {
        y: (control.height - height) / 2
        width: control.width
        height: 4
        radius: 2
        color: OrvaneTheme.faded(OrvaneTheme.ink, 0.18)

        Rectangle {
            width: control.visualPosition * parent.width
            height: 4
            radius: 2
            color: OrvanePalette.indigo
        }
    }
    handle: Rectangle {
        x: control.visualPosition * (control.width - width)
        y: (control.height - height) / 2
        width: 18
        height: 18
        radius: 9
        color: "white"
        border { width: control.visualFocus ? 2 : 1; color: control.visualFocus ? OrvaneTheme.listening : Qt.rgba(0, 0, 0, 0.2) }
    }
}
