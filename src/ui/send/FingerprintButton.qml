// Confirms by the fingerprint reader. Shown only if the reader knows the person.
import QtQuick
import Orvane

PressArea {
    id: button

    required property SendPreviewModel preview
    required property color accent
    readonly property bool waits: preview.awaitsFinger

    label: waits ? Texts.previewTouchReader : Texts.previewTouchID
    tipped: !waits
    enabled: preview.ready
    implicitWidth: 36
    implicitHeight: 36
    onClicked: preview.askForFinger()

    contentItem: Item {
        OrvaneIcon {
            id: finger
            anchors.centerIn: parent
            name: "touchid"
            size: 17
            color: "white"
            opacity: button.waits ? pulse.opacity : 1
            Pulse { id: pulse; target: finger; running: button.waits && finger.visible && !OrvaneTheme.reduceMotion }
        }
        // Not every reader lights up while it waits.
        Tip { text: Texts.previewTouchReader; shown: button.waits; delay: 0 }
    }
    background: Rectangle {
        radius: 18
        color: OrvaneTheme.faded(button.accent, button.enabled ? 0.92 - 0.1 * button.lit : 0.35)
    }
}
