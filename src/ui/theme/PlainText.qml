// Text without markup, cut with an ellipsis if there is no room.
import QtQuick
import Orvane

Text {
    textFormat: Text.PlainText
    font: OrvaneTheme.body(13)
    color: OrvaneTheme.textPrimary
    elide: Text.ElideRight
    Accessible.role: Accessible.StaticText
    Accessible.name: text
    Accessible.ignored: !text
}
