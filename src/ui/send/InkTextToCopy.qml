// Text like InkText, but in full length, and it can be selected and copied.
import QtQuick
import Orvane

TextEdit {
    readOnly: true
    selectByMouse: true
    activeFocusOnPress: true
    textFormat: TextEdit.PlainText
    wrapMode: TextEdit.Wrap
    font: OrvaneTheme.body(15)
    color: OrvaneTheme.ink
    selectionColor: OrvaneTheme.faded(OrvaneTheme.listening, 0.45)
    selectedTextColor: color
    Accessible.role: Accessible.StaticText
    Accessible.name: text
    Accessible.readOnly: true
}
