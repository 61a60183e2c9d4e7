// The buttons at the bottom of the setup: larger than those of a form.
import QtQuick
import Orvane

OrvaneGlassButton {
    leftPadding: 18
    rightPadding: 18
    topPadding: 8
    bottomPadding: 9
    // A double click turns only one page.
    onDoubleClicked: {}
}
