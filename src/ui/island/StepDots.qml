// A dot for each of the last steps, in the colour of its result.
import QtQuick
import Orvane

Row {
    id: dots

    required property var steps

    spacing: 3
    Accessible.ignored: true

    Repeater {
        model: dots.steps.slice(-5)
        Rectangle {
            required property var modelData

            width: 5
            height: 5
            radius: 2.5
            antialiasing: true
            color: modelData.color
            opacity: modelData.running ? 0.6 : 1
        }
    }
}
