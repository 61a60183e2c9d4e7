// Shows the name of a control after the pointer has rested on it for a moment.
import QtQuick
import QtQuick.Templates as T
import Orvane

T.ToolTip {
    id: tip

    property bool shown

    visible: shown && text
    delay: 600
    x: parent ? Math.round((parent.width - width) / 2) : 0
    // Below controls at the top, and above all others, because a card ends right below its last row.
    y: !parent ? 0 : parent.mapToItem(null, 0, 0).y < 60 ? parent.height + 6 : -height - 6
    // Keeps the tip on the card, because some desktops show nothing beyond it.
    leftMargin: 36
    rightMargin: 36
    leftPadding: 8
    rightPadding: 8
    topPadding: 4
    bottomPadding: 5
    implicitWidth: contentItem.implicitWidth + 16
    implicitHeight: contentItem.implicitHeight + 9
    closePolicy: T.Popup.NoAutoClose

    contentItem: PlainText {
        text: tip.text
        font: OrvaneTheme.caption(11)
    }
    background: Rectangle {
        radius: 7
        color: "#2b2c31"
        border { width: 1; color: Qt.rgba(1, 1, 1, 0.1) }
    }
    enter: Transition { NumberAnimation { property: "opacity"; from: 0; to: 1; duration: 120 } }
    exit: Transition { NumberAnimation { property: "opacity"; to: 0; duration: 80 } }
}
