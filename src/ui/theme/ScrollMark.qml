// Shows the position in a page that does not fit.
import QtQuick
import Orvane

Rectangle {

    required property Flickable page

    parent: page.parent
    visible: page.contentHeight > page.height + 0.5
    x: page.x + page.width - 9
    y: page.y + 4 + page.visibleArea.yPosition * (page.height - 8)
    width: 5
    height: Math.max(page.visibleArea.heightRatio * (page.height - 8), 24)
    radius: 2.5
    color: OrvaneTheme.faded(OrvaneTheme.ink, page.moving || page.activeFocus ? 0.4 : 0.16)
    Accessible.ignored: true
    Behavior on color { ColorAnimation { duration: 120 } }
}
