// The answer, where it comes from, and what can be done with it.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: result

    required property IslandModel island
    required property var card

    implicitHeight: content.implicitHeight + 26

    ColumnLayout {
        id: content
        x: 22
        y: 10
        width: parent.width - 44
        spacing: 8

        RowLayout {
            spacing: 12
            CardHeader {
                Layout.fillWidth: true
                icon: "sparkles"
                tint: OrvaneTheme.listening
                title: Texts.answerReady
                onClosed: result.island.dismiss()
            }
            IconButton {
                visible: result.island.speaking
                implicitWidth: 20
                implicitHeight: 20
                onGlass: true
                icon.name: "stop.fill"
                size: 8
                weight: Font.Bold
                label: Texts.stop
                onClicked: result.island.stopSpeaking()
            }
        }
        AnswerText {
            Layout.fillWidth: true
            markdown: result.card.text
            maximumLineCount: 4
            onLinkActivated: link => result.island.openLink(link)
        }
        RowLayout {
            visible: result.card.steps.length > 0
            spacing: 5

            OrvaneIcon {
                name: result.card.icon
                size: 10
                color: result.card.icon === "checkmark.circle.fill" ? OrvaneTheme.success : OrvaneTheme.approval
            }
            PlainText {
                Layout.fillWidth: true
                text: result.card.detail
                font: OrvaneTheme.caption(10.5)
                color: OrvaneTheme.textTertiary
                elide: Text.ElideMiddle
            }
            PlainText {
                text: result.card.action
                font: OrvaneTheme.mono(9.5)
                color: OrvaneTheme.textTertiary
            }
        }
        RowLayout {
            visible: result.card.sources.length > 0
            spacing: 6

            Repeater {
                model: result.card.sources
                PressArea {
                    id: source
                    required property var modelData
                    required property int index

                    Layout.fillWidth: true
                    Layout.minimumWidth: Math.min(implicitWidth, 96)
                    Layout.maximumWidth: implicitWidth
                    label: modelData.address
                    tipped: true
                    contentItem: OrvaneChip {
                        text: source.modelData.domain
                        icon: "arrow.up.right"
                        lit: source.lit
                    }
                    onClicked: result.island.openSource(index)
                }
            }
        }
        RowLayout {
            spacing: 6

            Item { Layout.fillWidth: true }
            OrvaneButton {
                title: Texts.copy
                icon.name: "doc.on.doc"
                iconOnly: true
                onClicked: result.island.copy(result.card.text)
            }
            OrvaneButton {
                title: Texts.insert
                icon.name: "text.insert"
                onClicked: result.island.insert(result.card.text)
            }
            OrvaneButton {
                title: Texts.askMore
                icon.name: "bubble.left"
                tint: OrvaneTheme.listening
                prominent: true
                onClicked: result.island.openChat()
            }
        }
    }
}
