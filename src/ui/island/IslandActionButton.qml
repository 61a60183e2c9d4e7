// One of the two answers to an approval. The prominent one fills up while the person has time to read.
import QtQuick
import Orvane

PressArea {
    id: button

    required property string title
    property color tint: OrvaneTheme.textPrimary
    property bool prominent
    // How much of it is filled.
    property real progress: 1

    label: title
    implicitHeight: 32

    contentItem: Item {
        Row {
            anchors.centerIn: parent
            spacing: 5
            opacity: button.enabled ? 0.92 : 0.6

            OrvaneIcon {
                anchors.verticalCenter: parent.verticalCenter
                name: button.icon.name
                size: 11
                weight: Font.Bold
                color: text.color
            }
            PlainText {
                id: text
                text: button.title
                font: OrvaneTheme.title(13)
                color: !button.prominent ? button.tint : button.tint === OrvaneTheme.danger ? "white" : "black"
                Accessible.ignored: true
            }
        }
    }
    background: Item {
        Glass {
            visible: !button.prominent
            anchors.fill: parent
            tint: Qt.rgba(1, 1, 1, 0.6)
            lit: button.lit
        }
        Rectangle {
            id: track
            visible: button.prominent
            anchors.fill: parent
            radius: height / 2
            color: OrvaneTheme.faded(button.tint, 0.35)
        }
        Rectangle {
            visible: button.prominent
            width: Math.max(parent.width * button.progress, height)
            // Time enough has passed, and something else is missing.
            opacity: button.enabled || button.progress < 1 ? 1 : 0.3
            Behavior on opacity { Quick {} }
            height: parent.height
            radius: height / 2
            color: button.down ? Qt.darker(button.tint, 1.12) : button.hovered ? Qt.lighter(button.tint, 1.06) : button.tint
        }
    }
}
