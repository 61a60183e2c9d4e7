// The microphone is open: waves on one side, the language on the other, the camera between them.
import QtQuick
import Orvane

Item {
    id: row

    required property IslandModel island
    // The vertical middle, beside the camera housing if there is one.
    readonly property real middle: island.hasNotch ? -island.notchSize.height / 2 : height / 2

    Accessible.role: Accessible.StatusBar
    Accessible.name: Texts.listening

    LiveWaveBars {
        y: row.middle - height / 2
        x: 14
        level: row.island.listeningLevel
        color: OrvaneTheme.listening
    }
    PlainText {
        visible: !row.island.hasNotch
        anchors.centerIn: parent
        text: Texts.listening
        font: OrvaneTheme.body(12.5)
        Accessible.ignored: true
    }
    PlainText {
        anchors { right: parent.right; rightMargin: 14 }
        y: Math.round(row.middle - height / 2)
        text: row.island.languageLabel
        font: OrvaneTheme.caption(10)
        color: OrvaneTheme.faded(OrvaneTheme.listening, 0.9)
    }
}
