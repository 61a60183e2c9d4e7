// The small card that shows how Orvane sees the person's hand.
import QtQuick
import Orvane

Item {
    implicitWidth: hand.implicitWidth
    implicitHeight: hand.implicitHeight
    Accessible.role: Accessible.Graphic
    Accessible.name: Texts.axCameraOn

    Rectangle {
        anchors.fill: parent
        radius: 16
        color: Qt.rgba(0.05, 0.08, 0.14, 0.85)
    }
    PhantomOverlay {
        id: hand
        objectName: "hand"
        anchors.fill: parent
    }
    Rectangle {
        anchors.fill: parent
        radius: 16
        color: "transparent"
        border { width: 1.5; color: Qt.rgba(0.3, 0.85, 1, 0.4) }
    }
}
