// The coloured rim of a panel that waits for the person. It lies over the whole panel and takes no clicks.
import QtQuick
import Orvane

Item {
    id: edge

    required property color accent
    property real corner: 30
    readonly property bool still: OrvaneTheme.reduceMotion || GraphicsInfo.api === GraphicsInfo.Software

    Accessible.ignored: true

    Rectangle {
        visible: edge.still
        anchors.fill: parent
        radius: edge.corner
        color: "transparent"
        border { width: 1.5; color: OrvaneTheme.faded(edge.accent, 0.7) }
    }
    ShaderEffect {
        id: light

        readonly property real turn: ticker.time / 3.2 % 1
        readonly property real corner: edge.corner
        readonly property real pixel: 1 / Screen.devicePixelRatio
        readonly property size area: Qt.size(width, height)
        readonly property color outer: edge.accent
        readonly property color inner: OrvaneTheme.approval

        visible: !edge.still
        anchors.fill: parent
        fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/edge.frag.qsb"
    }
    Ticker { id: ticker; running: light.visible }
}
