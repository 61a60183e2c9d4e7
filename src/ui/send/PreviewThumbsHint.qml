// Tells the person that a thumbs-up to the camera confirms too.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: hint

    required property string text
    required property color accent

    implicitWidth: content.implicitWidth + 28
    implicitHeight: content.implicitHeight + 18

    Rectangle {
        anchors.fill: parent
        radius: height / 2
        color: OrvaneTheme.faded(hint.accent, 0.12)
        border { width: 1; color: OrvaneTheme.faded(hint.accent, 0.25) }
    }
    RowLayout {
        id: content
        x: 14
        y: 9
        width: Math.min(implicitWidth, hint.width - 28)
        spacing: 9

        OrvaneIcon {
            id: thumb
            name: "hand.thumbsup.fill"
            size: 15
            color: hint.accent
            opacity: pulse.opacity
            Pulse { id: pulse; target: thumb }
        }
        InkText {
            Layout.fillWidth: true
            // The icon replaces the emoji.
            text: hint.text.replace(/ 👍/g, "")
            font: OrvaneTheme.title(13)
            wrapMode: Text.Wrap
            maximumLineCount: 2
        }
        Row {
            spacing: 4
            Accessible.role: Accessible.StaticText
            Accessible.name: Texts.axCameraOn
            Rectangle { anchors.verticalCenter: parent.verticalCenter; width: 6; height: 6; radius: 3; color: "#32d74b" }
            OrvaneIcon { name: "video.fill"; size: 9; color: OrvaneTheme.paleInk }
            HoverHandler { id: pointer }
            Tip { text: Texts.axCameraOn; shown: pointer.hovered }
        }
    }
}
