// Turns while Orvane works.
import QtQuick
import Orvane

OpenRing {
    id: ring

    implicitWidth: 14
    implicitHeight: 14
    rotation: ticker.time / 0.9 % 1 * 360
    smooth: true
    Accessible.ignored: true

    Ticker {
        id: ticker
        running: ring.visible && !OrvaneTheme.reduceMotion
    }
}
