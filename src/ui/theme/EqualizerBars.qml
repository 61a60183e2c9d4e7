// Three bars that show that music plays. They stop after 12 seconds, so that they do not distract.
import QtQuick
import Orvane

Item {
    id: bars

    required property color color
    property bool resting: OrvaneTheme.reduceMotion

    implicitWidth: 11.5
    implicitHeight: 12
    Accessible.ignored: true

    Ticker {
        id: ticker
        running: bars.visible && !bars.resting
    }
    Timer {
        running: ticker.running
        interval: 12000
        onTriggered: bars.resting = true
    }
    Repeater {
        model: [6, 10, 7]
        Rectangle {
            required property int index
            required property int modelData

            x: index * 4.5
            y: bars.height - height
            width: 2.5
            height: bars.resting ? modelData : Math.abs(Math.sin(ticker.time * (index + 3.1) + index)) * 8 + 3
            radius: 1.25
            antialiasing: true
            color: bars.color
        }
    }
}
