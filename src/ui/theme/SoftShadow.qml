// A soft shadow under a rounded rectangle. Lies in the same parent, below what casts it.
import QtQuick
import Orvane

ShaderEffect {
    id: shadow

    required property Item target
    property real radius: target.height / 2
    // How far it reaches beyond its target.
    property real blur: 12
    property real offset: 3
    property color color: Qt.rgba(0, 0, 0, 0.35)
    readonly property size area: Qt.size(width, height)

    x: target.x - blur
    y: target.y - blur + offset
    width: target.width + 2 * blur
    height: target.height + 2 * blur
    fragmentShader: "qrc:/qt-project.org/imports/Orvane/theme/shaders/shadow.frag.qsb"
}
