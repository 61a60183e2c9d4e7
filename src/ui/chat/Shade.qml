// Fades out the edge of a list that goes on beyond it.
import QtQuick
import Orvane

Rectangle {
    id: shade

    required property IslandModel island
    // At the lower edge instead of the upper one.
    property bool below
    readonly property color card: island.hasNotch ? OrvaneTheme.notchBlack : OrvaneTheme.surface

    // The height at the edge in which the list is completely hidden.
    property real covered

    y: below ? parent.height - height : 0
    width: parent.width
    height: covered + 12
    gradient: Gradient {
        GradientStop { position: shade.below ? 12 / shade.height : shade.covered / shade.height; color: shade.card }
        GradientStop { position: shade.below ? 0 : 1; color: OrvaneTheme.faded(shade.card, 0) }
    }
}
