// A line through which light runs, for what is being done right now.
import QtQuick
import Orvane

Item {
    id: line

    property alias text: words.text
    // The light is drawn within the text's own bounds, above which the accents of Vietnamese capitals rise.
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
            // How strong the words are where the light is not.
            readonly property real rest: OrvaneTheme.textTertiary.a
            fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/shimmer.frag.qsb"
        }
    }
    Ticker {
        id: ticker
        running: line.visible && !OrvaneTheme.reduceMotion
    }
}
