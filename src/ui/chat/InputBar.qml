// The input field. Return sends, except while an input method composes a word.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: bar

    required property ChatModel chat

    implicitHeight: Math.max(field.height + 12, 38) + 14

    Rectangle {
        anchors { fill: parent; leftMargin: 12; rightMargin: 12; topMargin: 2; bottomMargin: 12 }
        radius: 19
        color: field.input.activeFocus ? OrvaneTheme.faded(OrvaneTheme.listening, 0.06) : Qt.rgba(1, 1, 1, 0.05)
        border.width: 1
        border.color: field.input.activeFocus ? OrvaneTheme.faded(OrvaneTheme.listening, 0.28) : OrvaneTheme.hairline
        Behavior on color { ColorAnimation { duration: 180 } }
        Behavior on border.color { ColorAnimation { duration: 180 } }

        IconButton {
            id: voice
            anchors { left: parent.left; bottom: parent.bottom; leftMargin: 6; bottomMargin: 5 }
            visible: bar.chat.canListen
            implicitWidth: 28
            implicitHeight: 28
            icon.name: bar.chat.listening || bar.chat.holdingToTalk ? "waveform" : "mic"
            size: 12.5
            color: bar.chat.listening ? OrvaneTheme.listening : OrvaneTheme.textSecondary
            label: Texts.uiSpeak
            onClicked: bar.chat.startListening()
        }
        LinesField {
            id: field
            anchors { left: voice.visible ? voice.right : parent.left; right: send.left; verticalCenter: parent.verticalCenter }
            anchors { leftMargin: voice.visible ? 6 : 16; rightMargin: 6 }
            label: Texts.askPlaceholder
            mostLines: 3
            font: OrvaneTheme.body(13.5)
            text: bar.chat.input
            onTextChanged: bar.chat.input = text
            onEntered: bar.chat.send()
            onEscaped: bar.chat.escape()
        }
        PressArea {
            id: send
            anchors { right: parent.right; bottom: parent.bottom; rightMargin: 5; bottomMargin: 5 }
            implicitWidth: 28
            implicitHeight: 28
            enabled: bar.chat.canSend
            label: Texts.axSend
            tipped: true
            onClicked: bar.chat.send()

            contentItem: Item {
                OrvaneIcon {
                    anchors.centerIn: parent
                    name: "arrow.up"
                    size: 12
                    weight: Font.Bold
                    color: send.enabled ? "black" : OrvaneTheme.textTertiary
                }
            }
            background: Rectangle {
                radius: height / 2
                color: !send.enabled ? Qt.rgba(1, 1, 1, 0.06)
                    : send.down ? Qt.darker(OrvaneTheme.listening, 1.15)
                    : send.hovered ? Qt.lighter(OrvaneTheme.listening, 1.06) : OrvaneTheme.listening
                Behavior on color { ColorAnimation { duration: 180 } }
            }
        }
    }
    function takeFocus() {
        field.input.forceActiveFocus()
        field.input.cursorPosition = field.input.length
    }
    function paste() {
        takeFocus()
        field.input.paste()
    }
    function write(text) {
        takeFocus()
        field.input.insert(field.input.length, text)
    }
}
