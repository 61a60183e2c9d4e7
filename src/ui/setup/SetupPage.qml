// A page of the setup with a column of content, which scrolls if there is not enough room.
import QtQuick
import Orvane

Flickable {
    id: page

    default property alias content: column.data
    property alias spacing: column.spacing

    contentHeight: column.height
    boundsBehavior: Flickable.StopAtBounds
    clip: true
    // Most pages contain nothing else that can take the focus.
    activeFocusOnTab: contentHeight > height + 0.5
    Keys.onUpPressed: scroll(-40)
    Keys.onDownPressed: scroll(40)
    function scroll(way) { contentY = Math.max(0, Math.min(contentY + way, contentHeight - height)) }
    KeyboardInView { list: page }
    ScrollMark { page: page }

    Column {
        id: column
        x: (page.width - width) / 2
        width: Math.min(590, page.width - 56)
        bottomPadding: 14
    }
}
