// A request has failed: what happened, and why if the person asks.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: row

    required property IslandModel island
    required property var card

    implicitHeight: content.implicitHeight + 20

    TapHandler { onTapped: row.island.dismiss() }

    ColumnLayout {
        id: content
        x: 18
        y: 9
        width: parent.width - 36
        spacing: 4

        RowLayout {
            spacing: 8
            OrvaneIcon { name: "exclamationmark.triangle.fill"; size: 13; color: OrvaneTheme.danger }
            PlainText {
                Layout.fillWidth: true
                text: row.card.text
                font: OrvaneTheme.body(12)
                wrapMode: Text.Wrap
                maximumLineCount: 2
            }
            PressArea {
                id: why
                visible: row.island.canExplain
                label: Texts.whyButton
                // Aligns the end of the word with the text of the card.
                Layout.rightMargin: -rightPadding
                leftPadding: 6
                rightPadding: 6
                topPadding: 3
                bottomPadding: 3
                contentItem: PlainText {
                    text: Texts.whyButton
                    font: OrvaneTheme.caption(11)
                    color: why.hovered ? OrvaneTheme.textPrimary : OrvaneTheme.textSecondary
                    Accessible.ignored: true
                }
                onClicked: row.island.explain()
            }
        }
        PlainText {
            Layout.fillWidth: true
            visible: text
            text: row.island.explanation
            font: OrvaneTheme.caption(10.5)
            color: OrvaneTheme.textSecondary
            wrapMode: Text.Wrap
            maximumLineCount: 4
        }
    }
}
