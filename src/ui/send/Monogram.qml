// A person's initials on a disc, or an icon if there are none.
import QtQuick
import Orvane

Rectangle {
    id: disc

    required property string initials
    required property real size

    implicitWidth: size
    implicitHeight: size
    radius: size / 2
    antialiasing: true
    Accessible.ignored: true
    gradient: Gradient {
        GradientStop { position: 0; color: "#a8a8a8" }
        GradientStop { position: 1; color: "#858585" }
    }

    Text {
        anchors.centerIn: parent
        text: disc.initials
        textFormat: Text.PlainText
        font: OrvaneTheme.title(0.4 * disc.size)
        color: "white"
        Accessible.ignored: true
    }
    OrvaneIcon {
        anchors.centerIn: parent
        visible: !disc.initials
        name: "person.fill"
        size: 0.5 * disc.size
        color: "white"
    }
}
