// The smallest usual screen, without its panels, with one floating panel in the middle.
import QtQuick
import Orvane

Rectangle {
    id: desk

    required property string view
    required property var properties

    width: 760
    height: 738
    gradient: Gradient {
        GradientStop { position: 0; color: "#5b7aa8" }
        GradientStop { position: 0.6; color: "#b07a8c" }
        GradientStop { position: 1; color: "#e0a37a" }
    }

    Rectangle { x: 60; y: 90; width: 500; height: 560; radius: 10; color: "#f6f6f4" }
    Loader {
        id: panel
        anchors.centerIn: parent
        Component.onCompleted: setSource("qrc:/qt-project.org/imports/Orvane/" + desk.view + ".qml", desk.properties)
        onLoaded: item.mostHeight = desk.height
    }
}
