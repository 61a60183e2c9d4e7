// The short animation for colours, fades and reactions to the pointer.
import QtQuick
import Orvane

NumberAnimation {
    duration: OrvaneTheme.reduceMotion ? 0 : 180
    easing.type: Easing.OutQuad
}
