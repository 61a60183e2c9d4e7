// The camera sees a hand: a thumbs-up approves.
import QtQuick
import Orvane

Item {
    id: hint

    property color tint: OrvaneTheme.approval

    implicitWidth: Math.ceil(content.implicitWidth) + 16
    implicitHeight: Math.ceil(content.implicitHeight) + 8

    Glass { anchors.fill: parent; tint: OrvaneTheme.faded(hint.tint, 0.15) }
    Row {
        id: content
        anchors.centerIn: parent
        spacing: 4
        OrvaneIcon {
            id: thumb
            anchors.verticalCenter: parent.verticalCenter
            name: "hand.thumbsup.fill"
            size: 10.5
            color: hint.tint
            opacity: pulse.opacity
            Pulse { id: pulse; target: thumb }
        }
        PlainText {
            // The icon replaces the emoji.
            text: Texts.thumbsUpToApprove.replace("👍 ", "")
            font: OrvaneTheme.caption(10.5)
            color: hint.tint
        }
    }
}
