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
    Accessible.name: markdown

    HoverHandler {
        id: pointer
        enabled: answer.hoveredLink
        cursorShape: Qt.PointingHandCursor
    }
    LinkTip { link: answer.hoveredLink; at: pointer.point.position }
}
