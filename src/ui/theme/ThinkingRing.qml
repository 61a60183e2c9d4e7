// Turns while Orvane works.
import QtQuick
import Orvane

ShaderEffect {
    id: ring

    readonly property real turn: ticker.time / 0.9 % 1
    readonly property real stroke: 2.2
    readonly property real size: Math.min(width, height)
    readonly property color from: OrvaneTheme.thinkingA
    readonly property color to: OrvaneTheme.thinkingB

    implicitWidth: 14
    implicitHeight: 14
    Accessible.ignored: true
    fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/ring.frag.qsb"

    Ticker {
        id: ticker
        running: ring.visible && !OrvaneTheme.reduceMotion
    }
}
