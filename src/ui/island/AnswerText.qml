// An answer with its light markup, cut off where the card has no room for more lines.
import QtQuick
import Orvane

Text {
    id: answer

    required property string markdown

    text: AnswerMarkup.html(markdown)
    textFormat: Text.StyledText
    wrapMode: Text.Wrap
    elide: Text.ElideRight
    font: OrvaneTheme.body(13.5)
    lineHeight: 1.16
    color: OrvaneTheme.textPrimary
    Accessible.role: Accessible.StaticText
    Accessible.name: AnswerMarkup.plain(markdown)

    HoverHandler {
        id: pointer
        enabled: answer.hoveredLink
        cursorShape: Qt.PointingHandCursor
    }
    LinkTip { link: answer.hoveredLink; at: pointer.point.position }

    // Text shows an ellipsis only if it is cut within a paragraph. After a paragraph, as in a list, the last line is laid
    // out twice at the same width; the ellipsis is then drawn here.
    property real lastWidth
    property real lastY
    property bool endsByItself
    onLineLaidOut: line => {
        if (line.isLast) endsByItself = line.implicitWidth === lastWidth
        lastWidth = line.implicitWidth
        lastY = line.y
    }
    Text {
        visible: answer.truncated && answer.endsByItself
        x: answer.lastWidth
        y: answer.lastY
        text: "…"
        font: answer.font
        color: answer.color
        Accessible.ignored: true
    }
}
