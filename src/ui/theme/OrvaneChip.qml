// A small label in one colour, with an icon before it where one is given.
import QtQuick
import Orvane

Item {
    id: chip

    required property string text
    property color color: OrvaneTheme.textSecondary
    property string icon

    implicitWidth: Math.ceil(content.implicitWidth) + 14
    implicitHeight: Math.ceil(label.implicitHeight) + 6

    Glass {
        anchors.fill: parent
        tint: OrvaneTheme.faded(chip.color, 0.18)
    }
    Row {
        id: content
        anchors.centerIn: parent
        spacing: 4

        OrvaneIcon {
            visible: chip.icon
            name: chip.icon
            size: 9
            color: chip.color
            anchors.verticalCenter: parent.verticalCenter
        }
        Text {
            id: label
            text: chip.text
            textFormat: Text.PlainText
            font: OrvaneTheme.caption(10.5)
            color: chip.color
        }
    }
}
