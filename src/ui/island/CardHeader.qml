// The title line of a card, with a button to close it.
import QtQuick
import QtQuick.Layouts
import Orvane

RowLayout {
    id: header

    required property string icon
    required property color tint
    required property string title

    signal closed()

    spacing: 6

    OrvaneIcon {
        name: header.icon
        size: 11
        weight: Font.Bold
        color: header.tint
    }
    PlainText {
        Layout.fillWidth: true
        text: header.title
        font: OrvaneTheme.title(12, -0.15)
        color: OrvaneTheme.textSecondary
        Accessible.role: Accessible.Heading
    }
    IconButton {
        // The button is larger than its icon, so that the whole corner closes the card.
        Layout.preferredWidth: 24
        Layout.preferredHeight: 24
        Layout.topMargin: -4
        Layout.bottomMargin: -4
        Layout.rightMargin: -7
        icon.name: "xmark"
        size: 10
        weight: Font.Bold
        color: OrvaneTheme.textTertiary
        label: Texts.axClose
        onClicked: header.closed()
    }
}
