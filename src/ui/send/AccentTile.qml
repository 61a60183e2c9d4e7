// A tile in the colour of a question, with its icon.
import QtQuick
import Orvane

Rectangle {
    id: tile

    required property color accent
    required property string icon
    property real size: 20

    implicitWidth: 46
    implicitHeight: 46
    radius: 11
    antialiasing: true
    Accessible.ignored: true
    gradient: Gradient {
        GradientStop { position: 0; color: Qt.lighter(tile.accent, 1.18) }
        GradientStop { position: 1; color: tile.accent }
    }

    OrvaneIcon { anchors.centerIn: parent; name: tile.icon; size: tile.size; color: "white" }
}
