// A page of the setup that draws its own content, one thing below the other. It scrolls where there is no room for all.
import QtQuick
import Orvane

Flickable {
    id: page

    default property alias content: column.data
    property alias spacing: column.spacing

    contentHeight: column.height
    boundsBehavior: Flickable.StopAtBounds
    clip: true
    KeyboardInView { list: page }

    Column {
        id: column
        x: (page.width - width) / 2
        width: Math.min(590, page.width - 56)
        bottomPadding: 14
    }
}
