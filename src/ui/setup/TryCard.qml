// Something that the person can try: its name on the left, its state on the right, and a tip below.
import QtQuick
import QtQuick.Layouts
import Orvane

OrvaneGlassCard {
    id: card

    required property int glyph
    required property color tone
    required property string title
    property string tip
    default property alias state: state.data

    height: lines.height + 28
    radius: 16

    Column {
        id: lines
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 14 }
        spacing: 8

        RowLayout {
            width: parent.width
            height: 34
            spacing: 12

            OrvaneIconBadge { glyph: card.glyph; tint: card.tone; size: 34 }
            PlainText {
                Layout.fillWidth: true
                text: card.title
                font: OrvaneTheme.title(14)
                color: OrvaneTheme.ink
            }
            RowLayout { id: state; spacing: 10 }
        }
        PlainText {
            visible: text
            width: parent.width
            text: card.tip
            font: OrvaneTheme.body(12)
            color: OrvaneTheme.paleInk
            wrapMode: Text.Wrap
        }
    }
}
