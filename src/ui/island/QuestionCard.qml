// Orvane asks a question: the person says yes, answers by voice, or opens the chat.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: question

    required property IslandModel island
    required property var card

    implicitHeight: content.implicitHeight + 26

    ColumnLayout {
        id: content
        x: 22
        y: 10
        width: parent.width - 44
        spacing: 10

        CardHeader {
            icon: "questionmark.bubble.fill"
            tint: OrvaneTheme.thinkingA
            title: "Orvane"
            onClosed: question.island.dismiss()
        }
        AnswerText {
            Layout.fillWidth: true
            markdown: question.card.text
            font: OrvaneTheme.body(13)
            maximumLineCount: 4
            onLinkActivated: link => question.island.openLink(link)
        }
        RowLayout {
            Layout.topMargin: 2
            spacing: 8

            OrvaneIcon { visible: question.island.canListen; name: "mic.fill"; size: 10.5; color: OrvaneTheme.textTertiary }
            PlainText {
                Layout.fillWidth: true
                Layout.leftMargin: -3
                text: question.island.canListen ? Texts.uiReplyByVoice : ""
                font: OrvaneTheme.caption(10.5)
                color: OrvaneTheme.textTertiary
            }
            OrvaneButton {
                title: Texts.uiYes
                icon.name: "hand.thumbsup.fill"
                tint: OrvaneTheme.thinkingA
                prominent: true
                onClicked: question.island.answerYes()
            }
            OrvaneButton {
                title: Texts.openChat
                icon.name: "bubble.left.and.bubble.right"
                onClicked: question.island.openChat()
            }
        }
    }
}
