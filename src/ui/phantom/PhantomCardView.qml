// The card beside a region of the screen: the question, what is being done about it, and the answer.
import QtQuick
import QtQuick.Layouts
import Orvane

FloatingPanel {
    id: panel

    required property PhantomCardModel card
    readonly property color cyan: Qt.rgba(0.3, 0.85, 1, 1)

    dark: true
    corner: 14
    inset: 14

    Shortcut { sequences: [StandardKey.Cancel]; onActivated: panel.card.phase === PhantomCardModel.AwaitingApproval ? panel.card.deny() : panel.card.dismiss() }

    Rectangle {
        parent: panel
        anchors { fill: parent; margins: panel.margin }
        radius: panel.corner
        color: "transparent"
        border { width: 1; color: OrvaneTheme.faded(panel.cyan, 0.35) }
    }
    ColumnLayout {
        width: 332
        spacing: 10

        RowLayout {
            spacing: 7
            Rectangle { implicitWidth: 6; implicitHeight: 6; radius: 3; color: panel.cyan }
            PlainText { text: "Orvane"; font: OrvaneTheme.title(11); color: OrvaneTheme.textSecondary }
            PlainText { text: Texts.cardOnThisMac; font: OrvaneTheme.body(10); color: OrvaneTheme.textTertiary }
            Item { Layout.fillWidth: true }
            IconButton {
                icon.name: "xmark"
                size: 9
                weight: Font.Bold
                color: OrvaneTheme.textTertiary
                label: Texts.axClose
                implicitWidth: 20
                implicitHeight: 20
                onClicked: panel.card.dismiss()
            }
        }
        Loader {
            Layout.fillWidth: true
            sourceComponent: switch (panel.card.phase) {
                case PhantomCardModel.Asking: return asking
                case PhantomCardModel.Reading: case PhantomCardModel.Working: return working
                case PhantomCardModel.Answered: return answered
                case PhantomCardModel.AwaitingApproval: return approval
                case PhantomCardModel.Failed: return failed
            }
        }
    }

    Component {
        id: asking
        ColumnLayout {
            spacing: 8
            PlainText { text: Texts.cardPromptTitle; font: OrvaneTheme.body(12); color: OrvaneTheme.textSecondary }
            Rectangle {
                Layout.fillWidth: true
                implicitHeight: field.height + 16
                radius: 7
                color: Qt.rgba(0, 0, 0, 0.25)

                LinesField {
                    id: field
                    x: 8
                    y: 8
                    width: parent.width - 16
                    label: Texts.cardPromptPlaceholder
                    mostLines: 4
                    font: OrvaneTheme.body(13)
                    accent: panel.cyan
                    text: panel.card.question
                    onTextChanged: panel.card.question = text
                    onEntered: panel.card.ask()
                    Component.onCompleted: input.forceActiveFocus()
                }
            }
            RowLayout {
                PlainText {
                    Layout.fillWidth: true
                    opacity: panel.card.busy ? 1 : 0
                    text: panel.card.busy ? Texts.cardBusy : ""
                    wrapMode: Text.Wrap
                    font: OrvaneTheme.body(11)
                    color: OrvaneTheme.approval
                }
                OrvaneButton {
                    title: Texts.cardAskButton
                    tint: panel.cyan
                    prominent: true
                    enabled: panel.card.question.trim().length > 0
                    onClicked: panel.card.ask()
                }
            }
        }
    }
    Component {
        id: working
        RowLayout {
            spacing: 8
            ThinkingRing {}
            PlainText {
                Layout.fillWidth: true
                text: panel.card.phase === PhantomCardModel.Reading ? Texts.cardReading : panel.card.text
                wrapMode: Text.Wrap
                font: OrvaneTheme.body(12)
                color: OrvaneTheme.textSecondary
            }
        }
    }
    Component {
        id: answered
        Flickable {
            implicitHeight: Math.min(words.implicitHeight, 260)
            contentHeight: words.implicitHeight
            boundsBehavior: Flickable.StopAtBounds
            clip: contentHeight > height

            TextEdit {
                id: words
                width: parent.width
                text: panel.card.text
                textFormat: TextEdit.PlainText
                wrapMode: TextEdit.Wrap
                readOnly: true
                selectByMouse: true
                font: OrvaneTheme.body(13)
                color: OrvaneTheme.textPrimary
                selectionColor: OrvaneTheme.faded(panel.cyan, 0.4)
                Accessible.role: Accessible.StaticText
                Accessible.name: text
            }
        }
    }
    Component {
        id: failed
        PlainText {
            text: panel.card.text
            wrapMode: Text.Wrap
            elide: Text.ElideNone
            font: OrvaneTheme.body(12)
            color: OrvaneTheme.textSecondary
        }
    }
    Component {
        id: approval
        ColumnLayout {
            id: asked
            readonly property var approval: panel.card.approval
            readonly property bool dangerous: panel.card.dangerous
            spacing: 10

            ApprovalGate {
                id: gate
                approval: asked.approval
                preview: preview
                onRead: panel.card.noteRead()
            }
            PlainText {
                Layout.fillWidth: true
                text: asked.dangerous ? Texts.cardApproveDangerous : Texts.cardApproveSensitive
                wrapMode: Text.Wrap
                font: OrvaneTheme.caption(12)
            }
            PlainText { Layout.fillWidth: true; text: asked.approval.title; font: OrvaneTheme.title(12.5) }
            Rectangle {
                Layout.fillWidth: true
                implicitHeight: preview.implicitHeight
                radius: 7
                color: Qt.rgba(0, 0, 0, 0.25)
                PreviewBox {
                    id: preview
                    anchors.fill: parent
                    inset: 8
                    mostLines: 6
                    text: asked.approval.preview
                    isCommand: true
                }
            }
            RowLayout {
                spacing: 8
                OrvaneButton { title: Texts.cardDenyButton; tint: OrvaneTheme.textSecondary; onClicked: panel.card.deny() }
                OrvaneButton {
                    visible: asked.approval.approvesHere
                    title: gate.unread ? Texts.previewReadFirst : Texts.cardAllowButton
                    titles: [Texts.previewReadFirst, Texts.cardAllowButton]
                    tint: asked.approval.tint
                    prominent: true
                    enabled: gate.open || gate.unread
                    onClicked: if (gate.open) panel.card.approve(); else gate.readOn()
                }
                Item { Layout.fillWidth: true }
                OrvaneButton {
                    visible: !asked.approval.approvesHere
                    title: Texts.checkThePreview
                    tint: asked.approval.tint
                    prominent: true
                    onClicked: panel.card.goToPreview()
                }
                PlainText {
                    visible: asked.approval.approvesHere
                    text: Texts.cardOrThumbsUp
                    font: OrvaneTheme.body(10)
                    color: OrvaneTheme.textTertiary
                }
            }
            // A dangerous call needs a click on the button. A key that is still held from before approves nothing.
            Shortcut {
                sequences: ["Return", "Enter"]
                autoRepeat: false
                enabled: gate.open && asked.approval.approvesHere && !asked.dangerous
                onActivated: panel.card.approve()
            }
        }
    }
}
