// A line of text with light running through it, for the present step.
import QtQuick
import Orvane

Item {
    id: line

    property alias text: words.text
    // Room above the text for the accents of Vietnamese capitals, because the light is drawn only within the item.
    readonly property real accents: 3

    implicitWidth: words.implicitWidth
    implicitHeight: words.implicitHeight - accents

    PlainText {
        id: words
        y: -line.accents
        width: line.width
        topPadding: line.accents
        font: OrvaneTheme.body(12.5)
        layer.enabled: !OrvaneTheme.reduceMotion && GraphicsInfo.api !== GraphicsInfo.Software
        layer.effect: ShaderEffect {
            readonly property real phase: ticker.time / 1.6 % 1
            // The opacity of the words outside the light.
            readonly property real rest: OrvaneTheme.textTertiary.a
            fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/shimmer.frag.qsb"
        }
    }
    Ticker {
        id: ticker
        running: line.visible && !OrvaneTheme.reduceMotion
    }
}
