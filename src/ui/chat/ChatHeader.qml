// The header of the chat: the name, the state of the network, and the buttons of the conversation.
import QtQuick
import QtQuick.Layouts
import Orvane

RowLayout {
    id: header

    required property IslandModel island
    required property ChatModel chat

    height: 42
    spacing: 8

    OrvaneMark { Layout.leftMargin: 16; size: 15; active: header.chat.thinking }
    PlainText { text: "Orvane"; font: OrvaneTheme.title(13.5, -0.15); Accessible.role: Accessible.Heading }
    Rectangle {
        id: network
        implicitWidth: 6
        implicitHeight: 6
        radius: 3
        antialiasing: true
        color: header.island.networkColor
        Accessible.role: Accessible.StaticText
        Accessible.name: header.island.networkText

        HoverHandler { id: pointer; margin: 6 }
        Tip { text: header.island.networkText; shown: pointer.hovered }
    }
    Item { Layout.fillWidth: true }

    Item {
        Layout.rightMargin: 12
        implicitWidth: buttons.width + 8
        implicitHeight: 26

        Glass { anchors.fill: parent }
        Row {
            id: buttons
            x: 4
            spacing: 3

            PressArea {
                id: language
                implicitWidth: 28
                implicitHeight: 26
                label: Texts.axSwitchLanguage
                tipped: true
                contentItem: PlainText {
                    text: header.island.languageLabel
                    font: OrvaneTheme.mono(10.5)
                    color: language.hovered ? OrvaneTheme.textPrimary : OrvaneTheme.textSecondary
                    horizontalAlignment: Text.AlignHCenter
                    verticalAlignment: Text.AlignVCenter
                    Accessible.ignored: true
                }
                onClicked: header.island.toggleLanguage()
            }
            // A stop button while Orvane is active, otherwise the buttons for other conversations.
            Item {
                width: header.chat.active ? stop.width : others.width
                height: 26
                Behavior on width { Quick {} }

                IconButton {
                    id: stop
                    anchors.right: parent.right
                    enabled: header.chat.active
                    opacity: enabled ? 1 : 0
                    visible: opacity > 0
                    scale: opacity
                    Behavior on opacity { Quick {} }
                    icon.name: "stop.fill"
                    color: OrvaneTheme.danger
                    label: Texts.axStop
                    onClicked: header.chat.stopAll()
                }
                Row {
                    id: others
                    anchors.right: parent.right
                    spacing: buttons.spacing
                    enabled: !header.chat.active
                    opacity: enabled ? 1 : 0
                    visible: opacity > 0
                    Behavior on opacity { Quick {} }

                    IconButton {
                        icon.name: "clock.arrow.circlepath"
                        color: header.chat.showingHistory ? OrvaneTheme.listening : OrvaneTheme.textSecondary
                        label: Texts.axRecentChats
                        onClicked: header.chat.toggleHistory()
                    }
                    IconButton {
                        icon.name: "square.and.pencil"
                        label: Texts.axNewChat
                        onClicked: header.chat.startNewChat()
                    }
                }
            }
            IconButton {
                visible: header.chat.canMute
                icon.name: header.chat.muted ? "speaker.slash.fill" : "speaker.wave.2.fill"
                color: header.chat.muted ? OrvaneTheme.danger : OrvaneTheme.textSecondary
                label: header.chat.muted ? Texts.axReadAloudOn : Texts.axReadAloudOff
                onClicked: header.chat.toggleMuted()
            }
            IconButton {
                icon.name: "chevron.up"
                label: Texts.axCloseChat
                onClicked: header.island.closeChat()
            }
        }
    }
}
