// One of the two answers to an approval. The prominent one fills up while the person has time to read.
import QtQuick
import Orvane

PressArea {
    id: button

    required property string title
    property color tint: OrvaneTheme.textPrimary
    property bool prominent
    // How much of the button is filled, up to 1.
    property real progress: 1

    label: title
    implicitHeight: 32

    // The words are dark on the filled part and light beyond it.
    readonly property real filled: !prominent || (!enabled && progress >= 1) ? 0 : Math.max(width * progress, height)

    component Words: Row {
        id: words
        required property color color
        spacing: 5

        OrvaneIcon {
            anchors.verticalCenter: parent.verticalCenter
            visible: button.icon.name
            name: button.icon.name
            size: 11
            weight: Font.Bold
            color: words.color
        }
        PlainText {
            text: button.title
            font: OrvaneTheme.title(13)
            color: words.color
            Accessible.ignored: true
        }
    }
    contentItem: Item {
        id: face

        Words {
            id: light
            x: Math.round((face.width - width) / 2)
            y: Math.round((face.height - height) / 2)
            visible: button.filled < button.width
            color: button.prominent ? OrvaneTheme.textPrimary : button.tint
        }
        Item {
            width: button.filled
            height: face.height
            clip: true
            Words { x: light.x; y: light.y; color: "black" }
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
            visible: button.prominent
            anchors.fill: parent
            radius: height / 2
            color: OrvaneTheme.faded(button.tint, 0.35)
        }
        Rectangle {
            visible: width > 0
            // Empty if the time has passed but something else is missing.
            width: button.filled
            height: parent.height
            radius: height / 2
            color: button.down ? Qt.darker(button.tint, 1.12) : button.hovered ? Qt.lighter(button.tint, 1.06) : button.tint
        }
    }
}
