// An icon with a text.
import QtQuick
import Orvane

Item {
    id: line

    required property string icon
    property alias text: words.text
    property alias font: words.font

    implicitHeight: words.height

    OrvaneIcon {
        // On the first line.
        y: (words.height / words.lineCount - height) / 2
        name: line.icon
        size: 13
        color: OrvaneTheme.ink
    }
    PlainText {
        id: words
        x: 22
        width: parent.width - 22
        color: OrvaneTheme.ink
        wrapMode: Text.Wrap
        maximumLineCount: 2
    }
}
