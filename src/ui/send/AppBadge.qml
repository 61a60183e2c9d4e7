// The icon of the app that sends, with a sign for the kind of message in its corner.
import QtQuick
import Orvane

Item {
    id: badge

    required property var icon
    required property color accent
    required property string symbol

    implicitWidth: 50
    implicitHeight: 50
    Accessible.ignored: true

    Picture {
        id: app
        x: 2; y: 2; width: 46; height: 46
        icon: badge.icon
    }
    AccentTile {
        visible: app.empty
        x: 2; y: 2
        accent: badge.accent
        icon: badge.symbol
        size: 18
    }
    Rectangle {
        x: 33; y: 33; width: 20; height: 20; radius: 10
        antialiasing: true
        color: badge.accent
        border { width: 2; color: OrvaneTheme.dark ? "#1c1d21" : "#ececef" }
        OrvaneIcon { anchors.centerIn: parent; name: badge.symbol; size: 8.5; weight: Font.Bold; color: "white" }
    }
}
