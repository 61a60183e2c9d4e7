// The framed background of a panel's main content.
import QtQuick
import Orvane

Rectangle {
    radius: 16
    color: OrvaneTheme.dark ? Qt.rgba(0.11, 0.11, 0.11, 0.86) : Qt.rgba(1, 1, 1, 0.82)
    border.width: 1
    border.color: OrvaneTheme.faded(OrvaneTheme.dark ? "white" : "black", OrvaneTheme.dark ? 0.08 : 0.06)
}
