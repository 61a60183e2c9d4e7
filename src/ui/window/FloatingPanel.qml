// The view of a floating panel: the common glass, corners and shadow. It is as large as its content, and can be dragged by
// its background if its window allows that.
//
//     FloatingPanel { ColumnLayout { width: 336; … } }
import QtQuick
import Orvane

Item {
    id: panel

    default property alias content: inside.data
    // Around the glass, where the shadow falls and clicks pass through.
    readonly property real margin: 18
    property real corner: 30
    // Between the edge of the glass and the content.
    property real inset: 22
    property bool dark: OrvaneTheme.dark
    // The window sets these three properties. If the desktop blurs what lies behind, the glass can be more transparent.
    property bool blursBehind
    property bool movable
    // The height of the screen.
    property real mostHeight: 720
    // The largest height of the content.
    readonly property real room: mostHeight - 2 * (margin + inset)

    implicitWidth: inside.width + 2 * (margin + inset)
    implicitHeight: inside.height + 2 * (margin + inset)

    SoftShadow {
        anchors { fill: glass; topMargin: 5; bottomMargin: -5 }
        radius: glass.radius
        blur: 13
        color: Qt.rgba(0, 0, 0, 0.4)
    }
    Rectangle {
        id: glass
        anchors { fill: parent; margins: panel.margin }
        radius: panel.corner
        color: OrvaneTheme.faded(panel.dark ? "#1c1d21" : "#ececef", panel.blursBehind ? 0.84 : 1)
        border { width: 1; color: Qt.rgba(1, 1, 1, panel.dark ? 0.12 : 0.5) }

        DragHandler {
            target: null
            // Never takes a drag away from a button or a list.
            grabPermissions: PointerHandler.ApprovesTakeOverByAnything
            enabled: panel.movable
            onActiveChanged: if (active) panel.Window.window.startSystemMove()
        }
    }
    Item {
        id: inside
        x: panel.margin + panel.inset
        y: x
        width: childrenRect.width
        height: childrenRect.height
    }
}
