// The title and the subtitle of a page of the setup.
import QtQuick
import Orvane

Column {
    id: header

    required property string title
    required property string subtitle

    spacing: 8
    topPadding: 18
    bottomPadding: 18

    PlainText {
        width: parent.width
        text: header.title
        font: OrvaneTheme.title(26)
        color: OrvaneTheme.ink
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
        Accessible.role: Accessible.Heading
    }
    PlainText {
        width: parent.width
        text: header.subtitle
        font: OrvaneTheme.body(14)
        color: OrvaneTheme.paleInk
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
}
