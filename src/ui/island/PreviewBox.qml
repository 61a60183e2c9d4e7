// The exact text of what will be done. Long text scrolls, and a shade at the edge shows that there is more.
import QtQuick
import Orvane

Flickable {
    id: box

    required property string text
    property bool isCommand
    property real inset: 12
    property real mostLines: 3

    readonly property real mostHeight: Math.ceil(mostLines * (isCommand ? 19 : 20)) + 2 * Math.round(inset * 0.85)

    implicitHeight: Math.min(contentHeight, mostHeight)
    contentWidth: width
    contentHeight: words.implicitHeight + 2 * Math.round(inset * 0.85)
    boundsBehavior: Flickable.StopAtBounds
    clip: true
    Accessible.role: Accessible.StaticText
    Accessible.name: text

    // Lets the person scroll without a mouse.
    activeFocusOnTab: contentHeight > height
    Keys.onUpPressed: scroll(-40)
    Keys.onDownPressed: scroll(40)
    function scroll(way) { contentY = Math.max(0, Math.min(contentY + way, contentHeight - height)) }

    Rectangle {
        parent: box.parent
        anchors.fill: parent
        visible: box.activeFocus
        radius: parent.radius
        color: "transparent"
        border { width: 1.5; color: OrvaneTheme.faded(OrvaneTheme.listening, 0.8) }
    }
    // The shade while there is more below.
    Rectangle {
        parent: box.parent
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 1 }
        height: 22
        radius: 10
        opacity: box.atYEnd ? 0 : 1
        Behavior on opacity { Quick {} }
        gradient: Gradient {
            GradientStop { position: 0; color: "transparent" }
            GradientStop { position: 1; color: "#e6161719" }
        }
    }
    PlainText {
        id: words
        x: box.inset
        y: Math.round(box.inset * 0.85)
        width: box.width - 2 * box.inset
        text: box.text
        Accessible.ignored: true
        font: box.isCommand ? OrvaneTheme.mono(12) : OrvaneTheme.body(13.5)
        lineHeight: 1.16
        wrapMode: Text.Wrap
        elide: Text.ElideNone
    }
}
