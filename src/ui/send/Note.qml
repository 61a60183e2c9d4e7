// A line with an icon: a hint, or a fact that matters for a decision.
import QtQuick
import QtQuick.Layouts
import Orvane

RowLayout {
    id: note

    required property string icon
    required property string text
    property font font: OrvaneTheme.body(12)
    property color color: OrvaneTheme.paleInk
    property int mostLines: 2

    spacing: 6

    OrvaneIcon {
        Layout.alignment: words.lineCount > 1 ? Qt.AlignTop : Qt.AlignVCenter
        name: note.icon
        size: note.font.pointSize * 4 / 3
        color: note.color
    }
    InkText {
        id: words
        Layout.fillWidth: true
        // Rounded up, because the text would wrap if it were slightly too narrow.
        Layout.preferredWidth: Math.ceil(implicitWidth)
        text: note.text
        font: note.font
        color: note.color
        wrapMode: Text.Wrap
        maximumLineCount: note.mostLines
    }
}
