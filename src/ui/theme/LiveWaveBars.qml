// Six bars that move with the microphone while Orvane listens.
import QtQuick
import Orvane

Item {
    id: bars

    // The loudness at the microphone; from 1/18 on the bars swing fully.
    required property real level
    required property color color

    readonly property real amplitude: Math.min(Math.max(shownLevel * 18, 0.12), 1)
    property real shownLevel: level
    Behavior on shownLevel {
        enabled: !OrvaneTheme.reduceMotion
        NumberAnimation { duration: 80; easing.type: Easing.OutQuad }
    }

    implicitWidth: 30.5
    implicitHeight: 18
    Accessible.ignored: true

    Ticker {
        id: ticker
        running: bars.visible && !OrvaneTheme.reduceMotion
    }
    Repeater {
        model: 6
        Rectangle {
            required property int index
            readonly property real reach: OrvaneTheme.reduceMotion
                ? 0.65 + index % 3 * 0.15
                : 0.55 + Math.abs(Math.sin(ticker.time * 7 + index * 1.1)) * 0.45

            x: index * 5.5
            y: (bars.height - height) / 2
            width: 3
            height: bars.amplitude * 14 * reach + 3
            radius: 1.5
            antialiasing: true
            color: bars.color
        }
    }
}
