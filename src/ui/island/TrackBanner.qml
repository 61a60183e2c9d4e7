// Names the track that has just begun.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: banner

    required property var card

    RowLayout {
        anchors { fill: parent; leftMargin: 16; rightMargin: 16 }
        spacing: 10

        Rectangle {
            implicitWidth: 24
            implicitHeight: 24
            radius: 6
            color: OrvaneTheme.faded(OrvaneTheme.music, 0.18)
            OrvaneIcon { anchors.centerIn: parent; name: "play.fill"; size: 10; color: OrvaneTheme.music }
        }
        Column {
            Layout.fillWidth: true
            PlainText { width: parent.width; text: Texts.nowPlaying; font: OrvaneTheme.caption(9.5); color: OrvaneTheme.textTertiary }
            PlainText { width: parent.width; text: banner.card.text; font: OrvaneTheme.title(12) }
        }
        EqualizerBars { color: OrvaneTheme.music }
    }
}
