// A small label in one colour, with an icon before it where one is given.
import QtQuick
import Orvane

Item {
    id: chip

    required property string text
    property color color: OrvaneTheme.textSecondary
    property string icon
    property real lit: 0

    implicitWidth: Math.ceil(label.implicitWidth) + 14 + (icon ? 16 : 0)
    implicitHeight: Math.ceil(label.implicitHeight) + 6

    Glass {
        anchors.fill: parent
        tint: OrvaneTheme.faded(chip.color, 0.18)
        lit: chip.lit
    }
    Row {
        anchors.centerIn: parent
        spacing: 4

        OrvaneIcon {
            visible: chip.icon
            name: chip.icon
            size: 9
            color: chip.color
            anchors.verticalCenter: parent.verticalCenter
        }
        PlainText {
            id: label
            // Cuts the text if the chip is too narrow.
            width: Math.min(implicitWidth, chip.width - 14 - (chip.icon ? 16 : 0))
            text: chip.text
            font: OrvaneTheme.caption(10.5)
            color: chip.color
        }
    }
}
