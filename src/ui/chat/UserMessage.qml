// The person's words, in a bubble on the right.
import QtQuick
import Orvane

Item {
    id: message

    required property var row

    implicitHeight: words.implicitHeight + 14

    Rectangle {
        anchors.right: parent.right
        width: words.width + 24
        height: parent.height
        radius: 15
        color: Qt.rgba(1, 1, 1, 0.085)

        SpokenWords {
            id: words
            x: 12
            y: 7
            width: Math.min(Math.ceil(implicitWidth), message.width - 64 - 24)
            speaker: Texts.axYou
            text: message.row.html
        }
    }
}
