// The suggestions of an empty chat: beginnings of requests that the person finishes.
import QtQuick
import Orvane

// Not a ListView: with a screen reader, Orvane crashes when a hidden ListView is destroyed.
Flickable {
    id: suggestions

    required property ChatModel chat
    signal chosen()

    height: 48
    leftMargin: 16
    rightMargin: 16
    contentWidth: row.width
    flickableDirection: Flickable.HorizontalFlick

    Row {
        id: row
        height: suggestions.height
        spacing: 5

        Repeater {
            model: [
                { icon: "magnifyingglass", title: "chatChipSearchTitle", prompt: "chatChipSearchPrompt" },
                { icon: "music.note", title: "chatChipPlayTitle", prompt: "chatChipPlayPrompt" },
                { icon: "keyboard", title: "chatChipTypeTitle", prompt: "chatChipTypePrompt" },
                { icon: "doc.text", title: "chatChipReadTitle", prompt: "chatChipReadPrompt" },
            ]
            delegate: PressArea {
                id: chip
                required property var modelData

                y: Math.round((row.height - height) / 2)
                label: Texts[modelData.title]
                leftPadding: 8
                rightPadding: 8
                topPadding: 6
                bottomPadding: 6
                onClicked: {
                    suggestions.chat.input = Texts[modelData.prompt]
                    suggestions.chosen()
                }

                contentItem: Row {
                    spacing: 4
                    OrvaneIcon { anchors.verticalCenter: parent.verticalCenter; name: chip.modelData.icon; size: 10; color: OrvaneTheme.listening }
                    PlainText { text: chip.label; font: OrvaneTheme.caption(11.5); Accessible.ignored: true }
                }
                background: Glass { lit: chip.lit }
            }
        }
    }
}
