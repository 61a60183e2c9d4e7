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
        color: input.activeFocus ? OrvaneTheme.faded(OrvaneTheme.listening, 0.06) : Qt.rgba(1, 1, 1, 0.05)
        border.width: 1
        border.color: input.activeFocus ? OrvaneTheme.faded(OrvaneTheme.listening, 0.28) : OrvaneTheme.hairline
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
        Flickable {
            id: field
            anchors { left: voice.visible ? voice.right : parent.left; right: send.left; verticalCenter: parent.verticalCenter }
            anchors { leftMargin: voice.visible ? 6 : 16; rightMargin: 6 }
            // Not computed from the number of lines, which changes later than their height.
            height: Math.min(input.implicitHeight, 3 * Math.floor(line.height))
            contentHeight: input.implicitHeight
            boundsBehavior: Flickable.StopAtBounds
            interactive: contentHeight > height
            // Clips only if it must, because the accents of Vietnamese capitals rise above their line.
            clip: interactive
            FontMetrics { id: line; font: input.font }

            TextEdit {
                id: input
                width: field.width
                focus: true
                activeFocusOnTab: true
                text: bar.chat.input
                textFormat: TextEdit.PlainText
                wrapMode: TextEdit.Wrap
                selectByMouse: true
                font: OrvaneTheme.body(13.5)
                color: OrvaneTheme.textPrimary
                selectionColor: OrvaneTheme.faded(OrvaneTheme.listening, 0.4)
                selectedTextColor: OrvaneTheme.textPrimary
                onTextChanged: bar.chat.input = text
                Accessible.role: Accessible.EditableText
                Accessible.name: Texts.askPlaceholder
                Accessible.multiLine: true

                cursorDelegate: Rectangle {
                    width: 1.5
                    color: OrvaneTheme.listening
                    visible: input.activeFocus && input.cursorVisible
                }
                onCursorRectangleChanged: {
                    let top = cursorRectangle.y, bottom = top + cursorRectangle.height
                    if (top < field.contentY) field.contentY = top
                    else if (bottom > field.contentY + field.height) field.contentY = bottom - field.height
                }
                Keys.onTabPressed: nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
                Keys.onBacktabPressed: nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
                Keys.onPressed: event => {
                    let sends = (event.key === Qt.Key_Return || event.key === Qt.Key_Enter) && !(event.modifiers & Qt.ShiftModifier)
                    if (!sends && event.key !== Qt.Key_Escape) return
                    event.accepted = true
                    if (inputMethodComposing) {
                        // The key belongs to the word that is being composed: Return keeps the word, Escape drops it.
                        if (sends) Qt.inputMethod.commit(); else Qt.inputMethod.reset()
                    } else if (sends) {
                        bar.chat.send()
                    } else {
                        bar.chat.escape()
                    }
                }
            }
            PlainText {
                // Leaves room for the caret.
                x: 3
                anchors.verticalCenter: parent.verticalCenter
                width: parent.width - x
                visible: !input.length && !input.preeditText
                text: Texts.askPlaceholder
                font: input.font
                color: OrvaneTheme.textTertiary
                Accessible.ignored: true
            }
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
        input.forceActiveFocus()
        input.cursorPosition = input.length
    }
    function paste() {
        takeFocus()
        input.paste()
    }
    function write(text) {
        takeFocus()
        input.insert(input.length, text)
    }
}
