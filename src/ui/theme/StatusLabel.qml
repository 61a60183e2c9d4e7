// A status in a word or two, behind a coloured dot.
import QtQuick
import Orvane

Item {
    id: status

    required property string text
    required property color color

    implicitWidth: Math.ceil(words.implicitWidth) + 14
    implicitHeight: words.implicitHeight
    Accessible.role: Accessible.StaticText
    Accessible.name: text

    SoftShadow {
        anchors.fill: dot
        radius: 3.5
        blur: 3
        color: OrvaneTheme.faded(status.color, 0.6)
    }
    Rectangle {
        id: dot
        y: Math.round((fontSize.height - height) / 2)
        width: 7
        height: 7
        radius: 3.5
        color: status.color
    }
    PlainText {
        id: words
        x: 14
        width: status.width - 14
        text: status.text
        font: OrvaneTheme.body(12.5)
        color: OrvaneTheme.paleInk
        wrapMode: Text.Wrap
        Accessible.ignored: true
    }
    FontMetrics { id: fontSize; font: words.font }
}
