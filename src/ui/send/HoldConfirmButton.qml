// The button must be held down for a second, and fills up meanwhile. A click does not confirm.
import QtQuick
import Orvane

PressArea {
    id: button

    required property SendPreviewModel preview
    required property bool isCall
    required property string symbol
    required property color accent

    readonly property string order: isCall ? Texts.previewHoldToCall : Texts.previewHoldToSend
    readonly property string title: preview.ready ? order : Texts.previewReadFirst

    label: title
    implicitWidth: face.implicitWidth
    implicitHeight: 36
    // A screen reader cannot hold a button, so its press confirms at once.
    Accessible.description: isCall ? Texts.previewFallbackCall : Texts.previewFallback
    Accessible.onPressAction: if (preview.ready) preview.confirmHeld(); else clicked()
    // A held space bar repeats, which gives false releases. Only a release that no press follows at once is real.
    onPressedChanged: {
        if (pressed) {
            letGo.stop()
            preview.startHolding()
        } else letGo.restart()
    }
    Timer { id: letGo; interval: 60; onTriggered: button.preview.cancelHolding() }
    Component.onDestruction: preview.cancelHolding()

    contentItem: Item {}
    background: Item {
        readonly property real radius: 18

        FillingFace {
            id: face
            anchors.fill: parent
            title: button.preview.holding ? Texts.previewHolding : button.title
            titles: [Texts.previewReadFirst, button.order, Texts.previewHolding]
            icon: button.symbol
            accent: button.accent
            ink: OrvaneTheme.dark ? "white" : OrvaneTheme.readable(button.accent)
            strength: button.preview.ready ? 0.42 : 0.28
            filled: button.preview.ready ? button.preview.holdProgress * width
                : button.preview.readiness < 1 ? Math.max(button.preview.readiness * width, 24) : 0
            padding: 18
        }
    }
    // The pointer may leave the button during the hold.
    MouseArea {
        anchors.fill: parent
        onPressed: button.preview.startHolding()
        onReleased: {
            button.preview.cancelHolding()
            button.clicked()
        }
        onCanceled: button.preview.cancelHolding()
    }
}
