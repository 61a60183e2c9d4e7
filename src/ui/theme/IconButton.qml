// An icon that can be pressed.
import QtQuick
import Orvane

PressArea {
    id: button

    property real size: 11
    property int weight: Font.DemiBold
    property color color: OrvaneTheme.textSecondary
    // Has glass of its own, if nothing around it has.
    property bool onGlass

    tipped: true
    implicitWidth: 26
    implicitHeight: 26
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
    background: Glass {
        visible: button.onGlass || lit > 0
        opacity: button.onGlass ? 1 : lit
        lit: button.lit
    }
}
