// A glyph on a tinted glass tile, as the settings and the setup show beside their rows.
import QtQuick
import Orvane

Item {
    id: badge

    required property int glyph
    required property color tint
    required property real size
    property bool dark: OrvaneTheme.dark

    width: size
    height: size
    Accessible.ignored: true

    SoftShadow {
        anchors { fill: tile; topMargin: 1; bottomMargin: -1 }
        radius: 0.3 * badge.size
        color: OrvaneTheme.faded(badge.tint, badge.dark ? 0.25 : 0.16)
        blur: 0.18 * badge.size
    }
    GlassTile {
        id: tile
        anchors.fill: parent
        radius: 0.3 * badge.size
        fill: [OrvaneTheme.faded(badge.tint, badge.dark ? 0.32 : 0.24), OrvaneTheme.faded(badge.tint, badge.dark ? 0.12 : 0.08)]
        border: [Qt.rgba(1, 1, 1, badge.dark ? 0.42 : 0.72), OrvaneTheme.faded(badge.tint, 0.28), Qt.rgba(1, 1, 1, badge.dark ? 0.08 : 0.25)]
        backing: badge.dark ? "#2a2b30" : "#f4f4f6"
    }
    OrvaneVectorMark {
        anchors.centerIn: parent
        width: 0.58 * badge.size
        height: width
        glyph: badge.glyph
        tint: OrvaneTheme.faded(badge.tint, badge.dark ? 0.95 : 1)
        dark: badge.dark
    }
}
