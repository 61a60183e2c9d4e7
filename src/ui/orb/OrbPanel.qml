// The content of the orb's window.
import QtQuick
import Orvane

OrbHostingView {
    id: host

    property alias orb: entity.orb

    onEntered: entity.wake()
    Accessible.role: Accessible.Button
    Accessible.name: Texts.accessibilityOrb
    Accessible.onPressAction: host.tap()

    SentientEntityView {
        id: entity
        anchors { fill: parent; margins: 1 }
    }
}
