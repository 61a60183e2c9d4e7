// The question that a form asks before it goes on. It covers the whole form.
import QtQuick
import QtQuick.Layouts
import Orvane

FocusScope {
    id: dialog

    required property FormModel form
    readonly property var question: form.question
    readonly property bool asks: question.title ?? false

    // The item that gets the focus back afterwards.
    property Item before

    visible: asks
    onAsksChanged: {
        if (asks) before = Window.activeFocusItem
        const reason = before?.visualFocus ? Qt.TabFocusReason : Qt.OtherFocusReason
        // The form behind can take the focus only a little later.
        if (!asks) Qt.callLater(() => before?.forceActiveFocus(reason))
        else if (question.no) no.forceActiveFocus(reason)
        else yes.forceActiveFocus(reason)
    }
    Shortcut { sequences: [StandardKey.Cancel]; enabled: dialog.asks && !!dialog.question.no; onActivated: dialog.form.answer(false) }

    Rectangle {
        anchors.fill: parent
        color: Qt.rgba(0, 0, 0, 0.38)
        MouseArea { anchors.fill: parent; hoverEnabled: true; onWheel: {} }
    }
    Rectangle {
        anchors.centerIn: parent
        width: Math.min(dialog.width - 48, 380)
        height: content.implicitHeight + 44
        radius: 16
        color: OrvaneTheme.dark ? "#2b2c31" : "#fbfbfc"
        border { width: 1; color: OrvaneTheme.dark ? Qt.rgba(1, 1, 1, 0.14) : Qt.rgba(0, 0, 0, 0.14) }
        Accessible.role: Accessible.Dialog
        Accessible.name: dialog.question.title ?? ""

        ColumnLayout {
            id: content
            anchors { left: parent.left; right: parent.right; top: parent.top; margins: 22 }
            spacing: 8

            PlainText {
                Layout.fillWidth: true
                text: dialog.question.title ?? ""
                font: OrvaneTheme.title(15)
                color: OrvaneTheme.ink
                wrapMode: Text.Wrap
            }
            PlainText {
                Layout.fillWidth: true
                text: dialog.question.text ?? ""
                color: OrvaneTheme.paleInk
                wrapMode: Text.Wrap
            }
            RowLayout {
                Layout.topMargin: 10
                Layout.alignment: Qt.AlignRight
                spacing: 8

                OrvaneGlassButton {
                    id: no
                    visible: title
                    title: dialog.question.no ?? ""
                    onClicked: dialog.form.answer(false)
                }
                OrvaneGlassButton {
                    id: yes
                    title: dialog.question.yes ?? ""
                    prominent: !dialog.question.destructive
                    destructive: dialog.question.destructive ?? false
                    onClicked: dialog.form.answer(true)
                    // The second click of a double click must not answer the question that the first one brought up.
                    onDoubleClicked: {}
                }
            }
        }
    }
}
