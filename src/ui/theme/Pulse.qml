// Makes an icon pulse while Orvane waits for the person.
import QtQuick
import Orvane

QtObject {
    id: pulse

    required property Item target
    property bool running: target.visible && !OrvaneTheme.reduceMotion

    readonly property Ticker ticker: Ticker { running: pulse.running }
    readonly property real opacity: running ? 0.7 + 0.3 * Math.cos(ticker.time * Math.PI) : 1
}
