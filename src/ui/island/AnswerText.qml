// An answer with its light markup, cut after some lines where a card has no room for all.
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

    // The text shows that it is cut only within a paragraph. A list would look whole: its last line ends by itself, and
    // is then laid out twice at the same width.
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
