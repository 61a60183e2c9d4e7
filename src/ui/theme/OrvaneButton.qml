// The button of the cards: plain glass, or filled with its colour if it is the main one.
import QtQuick
import Orvane

PressArea {
    id: button

    required property string title
    // All titles that the button may show. It is as wide as the longest of them.
    property var titles: [title]
    property color tint: OrvaneTheme.textPrimary
    property bool prominent
    property bool iconOnly

    // The button then says what is missing, so its text must stay readable.
    readonly property bool waits: prominent && !enabled

    label: title
    tipped: iconOnly
    opacity: enabled || prominent ? 1 : 0.45
    Behavior on opacity { Quick {} }
    leftPadding: iconOnly ? 8 : 12
    rightPadding: leftPadding
    topPadding: 6
    bottomPadding: 6

    contentItem: Row {
        spacing: 5

        OrvaneIcon {
            visible: button.icon.name
            name: button.icon.name
            size: 11
            color: text.color
            anchors.verticalCenter: parent.verticalCenter
        }
        Text {
            id: text
            width: Math.ceil(OrvaneTheme.widest(button.titles, font))
            horizontalAlignment: Text.AlignHCenter
            visible: !button.iconOnly || !button.icon.name
            text: button.title
            textFormat: Text.PlainText
            font: OrvaneTheme.title(12)
            color: button.waits ? OrvaneTheme.textPrimary : button.prominent ? "black" : button.tint
        }
    }
    background: Item {
        Glass {
            visible: !button.prominent
            anchors.fill: parent
            tint: OrvaneTheme.faded(button.tint, 0.12)
            lit: button.lit
        }
        Rectangle {
            visible: button.prominent
            anchors.fill: parent
            radius: height / 2
            color: button.waits ? OrvaneTheme.faded(button.tint, 0.3) : button.down ? Qt.darker(button.tint, 1.15) : button.hovered ? Qt.lighter(button.tint, 1.06) : button.tint
        }
    }
}
