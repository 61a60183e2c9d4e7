// What is about to be done, word for word. A long one scrolls; a shade at the edge says that there is more.
import QtQuick
import Orvane

Flickable {
    id: box

    required property string text
    property bool isCommand
    property real inset: 12
    property real mostLines: 3
    property color backing: Qt.rgba(1, 1, 1, 0.07)

    readonly property real mostHeight: Math.ceil(mostLines * (isCommand ? 19 : 20)) + 2 * Math.round(inset * 0.85)

    implicitHeight: Math.min(contentHeight, mostHeight)
    contentWidth: width
    contentHeight: words.implicitHeight + 2 * Math.round(inset * 0.85)
    boundsBehavior: Flickable.StopAtBounds
    clip: true

    PlainText {
        id: words
        x: box.inset
        y: Math.round(box.inset * 0.85)
        width: box.width - 2 * box.inset
        text: box.text
        font: box.isCommand ? OrvaneTheme.mono(12) : OrvaneTheme.body(13.5)
        lineHeight: 1.16
        wrapMode: Text.Wrap
        elide: Text.ElideNone
    }
}
