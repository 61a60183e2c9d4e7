// The text of a message. It can be selected, and its links open.
import QtQuick
import Orvane

TextEdit {
    id: words

    // For screen readers. Others see the speaker by the side of the message.
    required property string speaker
    signal linkOpened(string link)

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
    // The document marks the end of a paragraph, and both ends of a code block, with signs of its own.
    Accessible.name: speaker + ": " + getText(0, length).replace(/[\u2029\ufdd0\ufdd1]/g, "\n")

    property var code: []
    function findCode() { code = AnswerMarkup.codeAreas(textDocument) }
    onTextChanged: findCode()
    onContentSizeChanged: findCode()
    Repeater {
        model: words.code
        Rectangle {
            required property rect modelData
            x: modelData.x
            y: modelData.y
            z: -1
            width: modelData.width
            height: modelData.height
            radius: 9
            color: "#1b1c20"
        }
    }
    HoverHandler {
        id: pointer
        enabled: words.hoveredLink
        cursorShape: Qt.PointingHandCursor
    }
    LinkTip { link: words.hoveredLink; at: pointer.point.position }
}
