// The rim of light around the island while something is going on.
import QtQuick
import Orvane

MoodLight {
    required property real corner
    // The share of the island's height that the camera housing takes; the rim begins below it.
    required property real notchFraction

    readonly property real margin: 16
    readonly property real pixel: 1 / Screen.devicePixelRatio
    readonly property real from: Math.min(notchFraction * 0.9, 0.9)
    readonly property real to: Math.min(notchFraction * 0.9 + 0.3, 1)

    anchors.fill: parent
    anchors.margins: -margin
    fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/glow.frag.qsb"
}
