// Orvane's sign, which pulses while Orvane works.
import QtQuick
import Orvane

OrvaneIcon {
    id: mark

    property bool active

    readonly property real breath: ticker.running ? (1 - Math.cos(ticker.time / 0.8 * Math.PI)) / 2 : 0

    name: "sparkle"
    size: 14
    color: OrvaneTheme.thinkingA
    secondColor: OrvaneTheme.listening
    width: size
    height: size
    scale: 1 + 0.15 * breath
    opacity: 1 - 0.25 * breath
    Accessible.ignored: true

    Ticker {
        id: ticker
        running: mark.visible && mark.active && !OrvaneTheme.reduceMotion
    }
}
