// What may be longer than its place: then it scrolls, with a bar that says so, and can be read to its end without a mouse.
import QtQuick
import Orvane

Flickable {
    id: area

    default property alias content: column.data
    property alias spacing: column.spacing
    property real mostHeight: 300
    // What stands in it, for those who reach it by keyboard and hear where they are.
    required property string label
    // Kept free for the bar, also while there is none: words that wrapped anew might then fit, and wrap anew.
    property real barRoom: 12
    readonly property bool scrolls: contentHeight > height + 0.5

    readonly property ReadToEnd reading: ReadToEnd { place: area }

    function toTop() { contentY = 0 }
    function scroll(way) { contentY = Math.max(0, Math.min(contentY + way, contentHeight - height)) }

    implicitHeight: Math.min(contentHeight, Math.max(mostHeight, 40))
    contentWidth: width
    contentHeight: column.implicitHeight
    boundsBehavior: Flickable.StopAtBounds
    clip: true
    activeFocusOnTab: scrolls
    Accessible.role: Accessible.Grouping
    Accessible.name: label
    Keys.onUpPressed: scroll(-40)
    Keys.onDownPressed: scroll(40)

    Column {
        id: column
        width: Math.max(area.width - area.barRoom, 0)
    }
    Rectangle {
        parent: area
        visible: area.scrolls
        anchors.right: parent.right
        y: area.visibleArea.yPosition * area.height
        width: 5
        height: Math.max(area.visibleArea.heightRatio * area.height, 24)
        radius: 2.5
        color: OrvaneTheme.faded(OrvaneTheme.ink, area.activeFocus ? 0.6 : 0.3)
        Accessible.ignored: true
    }
}
