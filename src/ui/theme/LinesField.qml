// A text field with several lines. It grows with its text, and scrolls from `mostLines` on.
import QtQuick
import Orvane

Flickable {
    id: field

    // Shown in the empty field, and read out by screen readers.
    required property string label
    required property int mostLines
    property color accent: OrvaneTheme.listening
    property alias font: input.font
    property alias text: input.text
    readonly property alias input: input

    // The person pressed Return without Shift, or Escape.
    signal entered()
    signal escaped()

    // Not computed from the number of lines, which changes later than their height.
    height: Math.min(input.implicitHeight, mostLines * Math.floor(line.height))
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
        textFormat: TextEdit.PlainText
        wrapMode: TextEdit.Wrap
        selectByMouse: true
        color: OrvaneTheme.textPrimary
        selectionColor: OrvaneTheme.faded(field.accent, 0.4)
        selectedTextColor: OrvaneTheme.textPrimary
        Accessible.role: Accessible.EditableText
        Accessible.name: field.label
        Accessible.multiLine: true

        cursorDelegate: Rectangle {
            width: 1.5
            color: field.accent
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
            let enters = (event.key === Qt.Key_Return || event.key === Qt.Key_Enter) && !(event.modifiers & Qt.ShiftModifier)
            if (!enters && event.key !== Qt.Key_Escape) return
            event.accepted = true
            if (inputMethodComposing) {
                // The key belongs to the word that is being composed: Return keeps the word, Escape drops it.
                if (enters) Qt.inputMethod.commit(); else Qt.inputMethod.reset()
            } else if (enters) {
                field.entered()
            } else {
                field.escaped()
            }
        }
    }
    PlainText {
        // Leaves room for the caret.
        x: 3
        anchors.verticalCenter: parent.verticalCenter
        width: parent.width - x
        visible: !input.length && !input.preeditText
        text: field.label
        font: input.font
        color: OrvaneTheme.textTertiary
        Accessible.ignored: true
    }
}
