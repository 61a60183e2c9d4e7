// Shows the loudness at the microphone in ten bars.
import QtQuick
import Orvane

Row {
    id: meter

    required property real level

    height: 23
    spacing: 3
    Accessible.ignored: true

    Repeater {
        model: 10
        Rectangle {
            required property int index
            anchors.verticalCenter: parent.verticalCenter
            width: 4
            height: 8 + 1.6 * index
            radius: 2
            color: meter.level > index / 10 ? OrvanePalette.emerald : OrvaneTheme.faded(OrvaneTheme.ink, 0.16)
        }
    }
}
