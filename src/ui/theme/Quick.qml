// The short movement: colours, fades, small answers to the pointer.
import QtQuick
import Orvane

NumberAnimation {
    duration: OrvaneTheme.reduceMotion ? 0 : 180
    easing.type: Easing.OutQuad
}
