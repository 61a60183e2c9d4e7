// The glass on which the settings and the setup group their controls. Its content lies inside.
import QtQuick
import Orvane

Rectangle {
    // Whether the card is emphasised or chosen.
    property bool highlighted
    property color tint: OrvanePalette.gold
    property bool dark: OrvaneTheme.dark

    radius: 14
    color: dark ? Qt.rgba(1, 1, 1, 0.06) : Qt.rgba(1, 1, 1, 0.6)
    border.width: highlighted ? 1.5 : 1
    border.color: highlighted ? OrvaneTheme.faded(tint, 0.75)
        : dark ? Qt.rgba(1, 1, 1, 0.12) : Qt.rgba(0, 0, 0, 0.12)
}
