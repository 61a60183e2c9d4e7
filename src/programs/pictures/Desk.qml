// A desktop behind the island: a wallpaper, a panel, a window, and a camera housing if the simulated screen has one.
import QtQuick
import Orvane

Rectangle {
    id: desk

    required property IslandModel island
    property ChatModel conversation
    property real panel: island.hasNotch ? island.notchSize.height : 28

    width: 620
    height: 520
    gradient: Gradient {
        GradientStop { position: 0; color: "#5b7aa8" }
        GradientStop { position: 0.6; color: "#b07a8c" }
        GradientStop { position: 1; color: "#e0a37a" }
    }

    Rectangle {
        x: 60; y: 90; width: 500; height: 400; radius: 10
        color: "#f6f6f4"
        Column {
            x: 24; y: 24; spacing: 9
            Repeater {
                model: 16
                Rectangle { required property int index; width: 440 - index * 37 % 160; height: 8; radius: 2; color: "#c9c9c6" }
            }
        }
    }
    Rectangle {
        width: parent.width; height: desk.panel
        color: Qt.rgba(0, 0, 0, 0.55)
        Text { x: 14; anchors.verticalCenter: parent.verticalCenter; text: "Files   Edit   View"; color: "white"; font: OrvaneTheme.caption(12) }
        Text { anchors { right: parent.right; rightMargin: 14; verticalCenter: parent.verticalCenter } text: "9:41"; color: "white"; font: OrvaneTheme.caption(12) }
    }
    IslandView {
        anchors.fill: parent
        anchors.topMargin: desk.island.hasNotch ? 0 : desk.panel + 8
        island: desk.island
        chatCard: Component {
            ChatView {
                island: desk.island
                chat: desk.conversation
            }
        }
    }
    Rectangle {
        visible: desk.island.hasNotch
        anchors.horizontalCenter: parent.horizontalCenter
        width: desk.island.notchSize.width; height: desk.panel
        color: "black"
    }
}
