// The common part of the glow and the line: the colours of the mood, which turn.
import QtQuick
import Orvane

ShaderEffect {
    id: light

    required property var colors
    required property real period

    // Keeps the last colours while the light fades.
    property var shown: []
    onColorsChanged: if (colors.length) shown = colors

    readonly property real turn: ticker.time / period % 1
    readonly property real count: shown.length
    readonly property size area: Qt.size(width, height)
    readonly property color first: shown[0] ?? "transparent"
    readonly property color second: shown[1] ?? "transparent"
    readonly property color third: shown[2] ?? "transparent"
    readonly property color fourth: shown[3] ?? "transparent"

    opacity: colors.length ? 1 : 0
    visible: opacity > 0
    Behavior on opacity { Quick {} }
    Accessible.ignored: true

    Ticker {
        id: ticker
        running: light.visible && !OrvaneTheme.reduceMotion
    }
}
