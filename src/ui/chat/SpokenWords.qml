// What somebody said in the conversation: can be selected, and its links open.
import QtQuick
import Orvane

TextEdit {
    id: words

    // In the tags of the markup; nothing of the text itself can be one.
    required property string html
    signal linkOpened(string link)

    text: "<p style=\"line-height:116%\">" + html + "</p>"
    textFormat: TextEdit.RichText
    wrapMode: TextEdit.Wrap
    readOnly: true
    selectByMouse: true
    activeFocusOnPress: true
    font: OrvaneTheme.body(13.5)
    color: OrvaneTheme.textPrimary
    selectionColor: OrvaneTheme.faded(OrvaneTheme.listening, 0.35)
    selectedTextColor: OrvaneTheme.textPrimary
    onLinkActivated: link => words.linkOpened(link)
    Accessible.role: Accessible.StaticText
    Accessible.name: getText(0, length)

    HoverHandler {
        enabled: words.hoveredLink
        cursorShape: Qt.PointingHandCursor
    }
}
