// Shows that music plays, with a note and moving bars beside the notch if there is one.
import QtQuick
import Orvane

PressArea {
    id: indicator

    required property IslandModel island
    required property var card
    readonly property real middle: island.hasNotch ? -island.notchSize.height / 2 : height / 2

    label: Texts.nowPlaying + ": " + card.text
    onClicked: island.dismiss()

    contentItem: Item {
        OrvaneIcon {
            x: 12
            y: indicator.middle - height / 2
            name: "music.note"
            size: 10
            weight: Font.Bold
            color: OrvaneTheme.music
        }
        EqualizerBars {
            anchors { right: parent.right; rightMargin: 12 }
            y: indicator.middle - height / 2
            color: OrvaneTheme.music
        }
    }
}
