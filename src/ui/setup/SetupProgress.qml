// A mark for each page of the setup; the current one is long.
import QtQuick
import Orvane

OrvaneGlassCard {
    id: progress

    required property int current

    implicitWidth: 6 * (7 + 6) + 22 + 24
    implicitHeight: 20
    radius: 10
    Accessible.ignored: true

    Row {
        anchors.centerIn: parent
        spacing: 6
        Repeater {
            model: 7
            Rectangle {
                required property int index
                width: index === progress.current ? 22 : 7
                height: 7
                radius: 3.5
                color: index > progress.current ? OrvaneTheme.faded(OrvaneTheme.ink, 0.2)
                    : OrvaneTheme.faded(OrvanePalette.gold, index < progress.current ? 0.55 : 1)
                Behavior on width { Quick {} }
            }
        }
    }
}
