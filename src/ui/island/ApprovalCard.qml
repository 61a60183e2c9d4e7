// Asks the person to approve a call: its exact text, and the two answers.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: card_

    required property IslandModel island
    required property var card
    readonly property var approval: card.approval

    implicitHeight: content.implicitHeight + 26

    ApprovalGate {
        id: gate
        approval: card_.approval
        preview: preview
        onRead: card_.island.noteRead(card_.approval.id)
    }

    ColumnLayout {
        id: content
        x: 22
        y: 10
        width: parent.width - 44
        spacing: 10

        RowLayout {
            spacing: 10

            Rectangle {
                implicitWidth: 28
                implicitHeight: 28
                radius: 14
                color: OrvaneTheme.faded(card_.approval.tint, 0.16)
                border { width: 1; color: OrvaneTheme.faded(card_.approval.tint, 0.2) }
                OrvaneIcon {
                    anchors.centerIn: parent
                    name: card_.approval.icon
                    size: 12
                    weight: Font.Bold
                    color: card_.approval.tint
                }
            }
            Column {
                Layout.fillWidth: true
                spacing: 1
                PlainText {
                    width: parent.width
                    text: card_.approval.title
                    font: OrvaneTheme.title(13, -0.15)
                    Accessible.role: Accessible.Heading
                }
                PlainText {
                    width: parent.width
                    visible: text
                    text: card_.approval.subtitle
                    font: OrvaneTheme.caption(10.5)
                    color: OrvaneTheme.textTertiary
                }
            }
            ThumbsHint {
                visible: card_.island.handTracked
                tint: card_.approval.tint
            }
        }
        Rectangle {
            Layout.fillWidth: true
            implicitHeight: preview.implicitHeight
            radius: 12
            color: Qt.rgba(1, 1, 1, 0.07)
            border { width: 1; color: Qt.rgba(1, 1, 1, 0.05) }

            PreviewBox {
                id: preview
                anchors.fill: parent
                text: card_.approval.preview
                isCommand: card_.approval.isCommand
            }
        }
        RowLayout {
            spacing: 8

            IslandActionButton {
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                title: Texts.deny
                icon.name: "xmark"
                onClicked: card_.island.deny(card_.approval.id)
            }
            IslandActionButton {
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                visible: card_.approval.approvesHere
                title: gate.unread ? Texts.previewReadFirst : Texts.approve
                icon.name: gate.unread ? "arrow.down" : "checkmark"
                tint: card_.approval.tint
                prominent: true
                progress: gate.progress
                enabled: gate.open || gate.unread
                onClicked: if (gate.open) card_.island.approve(card_.approval.id); else gate.readOn()
            }
            IslandActionButton {
                Layout.fillWidth: true
                Layout.preferredWidth: 1
                visible: !card_.approval.approvesHere
                title: Texts.checkThePreview
                tint: card_.approval.tint
                prominent: true
                onClicked: card_.island.goToQuestion()
            }
        }
    }
}
