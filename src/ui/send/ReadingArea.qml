// Scrolls content that is longer than its place, with a scroll bar and also by keyboard.
import QtQuick
import Orvane

Flickable {
    id: area

    default property alias content: column.data
    property alias spacing: column.spacing
    property real mostHeight: 300
    // The name of the content, for screen readers.
    required property string label
    // Always kept free for the bar, because the text would wrap anew each time the bar comes or goes.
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
