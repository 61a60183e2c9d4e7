// Consent takes a second: the button fills up while it is held down, and a click does nothing.
import QtQuick
import Orvane

PressArea {
    id: button

    required property SendPreviewModel preview
    required property bool isCall
    required property string symbol
    required property color accent

    readonly property string title: !preview.ready ? Texts.previewReadFirst
        : isCall ? Texts.previewHoldToCall : Texts.previewHoldToSend

    label: title
    implicitWidth: face.implicitWidth
    implicitHeight: 36
    // To a screen reader, which cannot hold anything, it is an ordinary button.
    Accessible.description: isCall ? Texts.previewFallbackCall : Texts.previewFallback
    Accessible.onPressAction: preview.confirmHeld()
    // By the keyboard: the space bar is held.
    onPressedChanged: if (pressed) preview.startHolding(); else preview.cancelHolding()
    Component.onDestruction: preview.cancelHolding()

    contentItem: Item {}
    background: Item {
        readonly property real radius: 18

        FillingFace {
            id: face
            anchors.fill: parent
            title: button.preview.holding ? Texts.previewHolding : button.title
            icon: button.symbol
            accent: button.accent
            ink: OrvaneTheme.dark ? "white" : OrvaneTheme.readable(button.accent)
            strength: button.preview.ready ? 0.42 : 0.28
            filled: button.preview.ready ? button.preview.holdProgress * width : Math.max(button.preview.readiness * width, 24)
            padding: 18
        }
    }
    // The pointer may leave the button while it holds it.
    MouseArea {
        anchors.fill: parent
        onPressed: button.preview.startHolding()
        onReleased: button.preview.cancelHolding()
        onCanceled: button.preview.cancelHolding()
    }
}
