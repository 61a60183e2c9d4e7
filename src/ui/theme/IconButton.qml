// An icon that can be pressed.
import QtQuick
import Orvane

PressArea {
    id: button

    property real size: 11
    property int weight: Font.DemiBold
    property color color: OrvaneTheme.textSecondary

    width: 26
    height: 26
    contentItem: Item {
        OrvaneIcon {
            anchors.centerIn: parent
            name: button.icon.name
            size: button.size
            weight: button.weight
            color: button.color
            opacity: button.down ? 0.6 : 1
        }
    }
    background: Rectangle {
        radius: height / 2
        color: Qt.rgba(1, 1, 1, 0.1)
        opacity: button.lit
        Behavior on opacity { Quick {} }
    }
}
