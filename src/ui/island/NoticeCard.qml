// Tells the person what Orvane needs and why, with a button to allow it.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: notice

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
            icon: notice.card.icon
            tint: OrvaneTheme.approval
            title: notice.card.title
            onClosed: notice.island.putOffNotice()
        }
        PlainText {
            Layout.fillWidth: true
            text: notice.card.text
            font: OrvaneTheme.body(12.5)
            lineHeight: 1.16
            wrapMode: Text.Wrap
            maximumLineCount: 3
        }
        RowLayout {
            Layout.topMargin: 2
            spacing: 8

            Item { Layout.fillWidth: true }
            OrvaneButton {
                title: Texts.noticeLater
                onClicked: notice.island.putOffNotice()
            }
            OrvaneButton {
                visible: notice.card.action !== ""
                title: notice.card.action
                icon.name: notice.card.icon
                tint: OrvaneTheme.approval
                prominent: true
                onClicked: notice.island.actOnNotice()
            }
        }
    }
}
