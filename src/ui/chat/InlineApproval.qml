// An approval in the middle of the conversation.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: inline

    required property IslandModel island
    required property var approval

    implicitHeight: content.implicitHeight + 26

    ApprovalGate {
        id: gate
        approval: inline.approval
        preview: preview
        onRead: inline.island.noteRead(inline.approval.id)
    }
    FirstMoments {}
    GlassTile {
        anchors.fill: parent
        radius: 14
        fill: [OrvaneTheme.faded(inline.approval.tint, 0.1), OrvaneTheme.faded(inline.approval.tint, 0.04)]
        border: [OrvaneTheme.faded(inline.approval.tint, 0.28)]
    }
    ColumnLayout {
        id: content
        x: 13
        y: 13
        width: parent.width - 26
        spacing: 9

        RowLayout {
            spacing: 6
            OrvaneIcon { name: inline.approval.icon; size: 11; color: inline.approval.tint }
            PlainText {
                Layout.fillWidth: true
                text: inline.approval.title
                font: OrvaneTheme.title(12.5, -0.15)
                Accessible.role: Accessible.Heading
            }
            PlainText {
                text: inline.approval.tool
                font: OrvaneTheme.mono(10)
                color: OrvaneTheme.textTertiary
            }
        }
        Rectangle {
            Layout.fillWidth: true
            implicitHeight: preview.implicitHeight
            radius: 11
            color: Qt.rgba(0, 0, 0, 0.4)

            PreviewBox {
                id: preview
                anchors.fill: parent
                mostLines: 6
                text: inline.approval.preview
                isCommand: inline.approval.isCommand
            }
        }
        RowLayout {
            spacing: 8
            ThumbsHint { visible: inline.island.handTracked; tint: inline.approval.tint }
            Item { Layout.fillWidth: true }
            OrvaneButton {
                title: Texts.deny
                tint: OrvaneTheme.textSecondary
                onClicked: inline.island.deny(inline.approval.id)
            }
            OrvaneButton {
                visible: inline.approval.approvesHere
                title: gate.unread ? Texts.previewReadFirst : Texts.approve
                titles: [Texts.previewReadFirst, Texts.approve]
                icon.name: gate.unread ? "arrow.down" : "checkmark"
                tint: inline.approval.tint
                prominent: true
                enabled: gate.open || gate.unread
                onClicked: if (gate.open) inline.island.approve(inline.approval.id); else gate.readOn()
            }
            OrvaneButton {
                visible: !inline.approval.approvesHere
                title: Texts.checkThePreview
                tint: OrvaneTheme.approval
                prominent: true
                onClicked: inline.island.goToQuestion()
            }
        }
    }
}
