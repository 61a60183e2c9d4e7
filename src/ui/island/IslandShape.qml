// The body of the island: it grows out of the notch with a shoulder on each side, or is a separate card.
import QtQuick
import Orvane

Item {
    id: shape

    required property bool hasNotch
    required property real radius
    property bool expanded: true
    property color rimColor: OrvaneTheme.innerHighlight
    property real rim: 0.75
    // How opaque a card is over the desktop.
    property real cover: 0.95

    readonly property bool plain: GraphicsInfo.api === GraphicsInfo.Software

    ShaderEffect {
        readonly property real shoulder: shape.hasNotch ? Math.min(shape.width / 8, 8) : 0
        // A parabola that runs close to the circle of this radius.
        readonly property real corner: Math.min(shape.width / 4, shape.height / 2, shape.radius * 1.17)
        readonly property real rim: shape.rim
        readonly property real pixel: 1 / Screen.devicePixelRatio
        readonly property real rimFrom: shape.hasNotch ? 0 : 1
        readonly property size area: Qt.size(width, height)
        readonly property color upper: shape.hasNotch ? OrvaneTheme.notchBlack : OrvaneTheme.faded(OrvaneTheme.surface, shape.cover)
        readonly property color lower: shape.hasNotch ? OrvaneTheme.surface : upper
        readonly property color line: shape.hasNotch && !shape.expanded ? "transparent" : shape.rimColor

        visible: !shape.plain
        anchors.fill: parent
        anchors.leftMargin: -shoulder
        anchors.rightMargin: -shoulder
        fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/island.frag.qsb"
    }
    Rectangle {
        visible: shape.plain
        anchors.fill: parent
        radius: shape.radius
        color: OrvaneTheme.surface
        border { width: 1; color: shape.rimColor }
    }
}
