// A short message below the island, such as "Copied".
import QtQuick
import Orvane

Item {
    id: badge

    required property string text

    implicitWidth: Math.ceil(label.implicitWidth) + 24
    implicitHeight: Math.ceil(label.implicitHeight) + 10

    SoftShadow { anchors { fill: pill; topMargin: 3; bottomMargin: -3 } radius: pill.radius; blur: 8; color: Qt.rgba(0, 0, 0, 0.3) }
    Rectangle {
        id: pill
        anchors.fill: parent
        radius: height / 2
        color: "white"
    }
    PlainText {
        id: label
        anchors.centerIn: parent
        text: badge.text
        font: OrvaneTheme.title(11.5)
        color: "black"
    }
}
