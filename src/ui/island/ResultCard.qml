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
            id: answer
            Layout.fillWidth: true
            markdown: result.card.text
            maximumLineCount: 4
            onLinkActivated: link => result.island.openLink(link)
        }
        RowLayout {
            visible: result.card.showsSteps
            spacing: 5

            OrvaneIcon {
                visible: result.card.steps.length > 0
                name: result.card.icon
                size: 10
                color: result.card.icon === "checkmark.circle.fill" ? OrvaneTheme.success : OrvaneTheme.approval
            }
            PlainText {
                Layout.fillWidth: true
                text: result.card.steps.map(step => [step.title, step.detail].filter(Boolean).join(" · ")).join("  →  ")
                elide: Text.ElideMiddle
                maximumLineCount: 1
                font: OrvaneTheme.caption(10.5)
                color: OrvaneTheme.textTertiary
            }
            PlainText {
                text: result.card.action
                font: OrvaneTheme.mono(9.5)
                color: OrvaneTheme.textTertiary
            }
        }
        // The buttons, with the sources beside them if there is room.
        Item {
            readonly property bool inLine: sources.wanted + buttons.width + 12 <= width

            Layout.fillWidth: true
            implicitHeight: buttons.height + (inLine ? 0 : sources.height + 8)

            SourceChips {
                id: sources
                y: parent.inLine ? (parent.height - height) / 2 : 0
                width: parent.width
                island: result.island
                sources: result.card.sources
            }
            Row {
                id: buttons
                anchors { right: parent.right; bottom: parent.bottom }
                spacing: 6

                OrvaneButton {
                    title: Texts.copy
                    icon.name: "doc.on.doc"
                    iconOnly: true
                    onClicked: result.island.copy(result.card.text)
                }
                OrvaneButton {
                    // Orvane's own news is no answer, so it is not offered for the person's text.
                    visible: result.island.canInsert && result.card.action !== ""
                    title: Texts.insert
                    icon.name: "text.insert"
                    onClicked: result.island.insert(result.card.text)
                }
                OrvaneButton {
                    // The chat shows the whole answer.
                    title: answer.truncated ? Texts.readOn : Texts.askMore
                    icon.name: "bubble.left"
                    tint: OrvaneTheme.listening
                    prominent: true
                    onClicked: result.island.openChat()
                }
            }
        }
    }
}
