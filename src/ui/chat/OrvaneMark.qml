// The sign of Orvane. It breathes while Orvane works.
import QtQuick
import Orvane

ShaderEffect {
    id: mark

    property real size: 14
    property bool active

    readonly property real breath: ticker.running ? (1 - Math.cos(ticker.time / 0.8 * Math.PI)) / 2 : 0
    readonly property color from: OrvaneTheme.thinkingA
    readonly property color to: OrvaneTheme.listening

    width: size
    height: size
    scale: 1 + 0.15 * breath
    opacity: 1 - 0.25 * breath
    Accessible.ignored: true
    fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/sparkle.frag.qsb"

    Ticker {
        id: ticker
        running: mark.visible && mark.active && !OrvaneTheme.reduceMotion
    }
}
