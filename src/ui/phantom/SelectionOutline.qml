// The region of the screen that the person frames with the hand.
import QtQuick
import Orvane

Rectangle {
    color: Qt.rgba(0.1, 0.5, 0.9, 0.08)
    border { width: 2; color: Qt.rgba(0.3, 0.88, 1, 1) }
}
