// Where a list goes on beyond its edge: what it shows fades into the card.
import QtQuick
import Orvane

Rectangle {
    id: shade

    required property IslandModel island
    // At the lower edge, and not at the upper one.
    property bool below
    readonly property color card: island.hasNotch ? OrvaneTheme.notchBlack : OrvaneTheme.surface

    // Room at the edge in which nothing of the list is seen.
    property real covered

    y: below ? parent.height - height : 0
    width: parent.width
    height: covered + 12
    gradient: Gradient {
        GradientStop { position: shade.below ? 12 / shade.height : shade.covered / shade.height; color: shade.card }
        GradientStop { position: shade.below ? 0 : 1; color: OrvaneTheme.faded(shade.card, 0) }
    }
}
