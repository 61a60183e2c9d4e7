// Where a list goes on beyond its edge: what it shows fades into the card.
import QtQuick
import Orvane

Rectangle {
    id: shade

    required property IslandModel island
    // At the lower edge, and not at the upper one.
    property bool below
    readonly property color card: island.hasNotch ? OrvaneTheme.notchBlack : OrvaneTheme.surface

    y: below ? parent.height - height : 0
    width: parent.width
    height: 12
    gradient: Gradient {
        GradientStop { position: shade.below ? 1 : 0; color: shade.card }
        GradientStop { position: shade.below ? 0 : 1; color: OrvaneTheme.faded(shade.card, 0) }
    }
}
