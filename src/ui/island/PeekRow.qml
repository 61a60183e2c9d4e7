// The pointer rests at the notch: a click opens the chat.
import QtQuick
import QtQuick.Layouts
import Orvane

PressArea {
    id: row

    required property IslandModel island

    label: Texts.uiClickToChat
    leftPadding: 16
    rightPadding: 16
    onClicked: island.openChat()

    contentItem: RowLayout {
        spacing: 8

        OrvaneIcon { name: "sparkles"; weight: Font.Bold; size: 11; color: OrvaneTheme.listening }
        PlainText { Layout.fillWidth: true; text: Texts.uiClickToChat; font: OrvaneTheme.body(12.5); Accessible.ignored: true }
        PlainText { text: row.island.chatKey; font: OrvaneTheme.mono(10); color: OrvaneTheme.textTertiary }
        OrvaneChip { text: row.island.languageLabel; color: OrvaneTheme.listening }
        Rectangle { width: 6; height: 6; radius: 3; color: row.island.networkColor }
    }
}
