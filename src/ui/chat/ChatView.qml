// The chat card: a header, the conversation or what replaces it, and the input field.
import QtQuick
import Orvane

FocusScope {
    id: view

    required property IslandModel island
    required property ChatModel chat

    focus: true
    Accessible.role: Accessible.Grouping
    Accessible.name: "Orvane"
    Keys.onEscapePressed: chat.escape()
    Keys.onPressed: event => {
        let turnsPage = event.key === Qt.Key_PageUp || event.key === Qt.Key_PageDown
        // Typed text goes to the field, wherever the focus is.
        let writes = input.visible && /^[^\x00-\x20\x7f]/.test(event.text)
            && !(event.modifiers & (Qt.ControlModifier | Qt.AltModifier | Qt.MetaModifier))
        let pastes = input.visible && event.matches(StandardKey.Paste)
        if (turnsPage) transcript.turnPage(event.key === Qt.Key_PageUp)
        if (writes) input.write(event.text)
        if (pastes) input.paste()
        event.accepted = turnsPage || writes || pastes
    }
    Component.onCompleted: {
        chat.opened()
        input.takeFocus()
    }

    // A field with several lines makes the card taller, and leaves the conversation its room.
    readonly property real typed: input.visible ? input.implicitHeight - 52 : -52
    readonly property real wantedHeight: (chat.showingHistory ? chat.historyHeight
        : chat.empty ? 48 : Math.min(transcript.contentHeight, chat.bodyMaxHeight)) + typed
    // Asks later, because a taller card shows more rows and then knows the conversation's height better.
    onWantedHeightChanged: Qt.callLater(askForHeight)
    function askForHeight() { island.setChatContentHeight(wantedHeight) }

    // The final height of the card. The conversation is laid out for it at once, while the field stays at the moving edge.
    readonly property real heightToCome: enabled ? island.size.height - island.topInset : height

    ChatHeader {
        id: header
        width: parent.width
        island: view.island
        chat: view.chat
    }
    Rectangle {
        id: rule
        y: header.height
        width: parent.width
        height: 1
        color: OrvaneTheme.hairline
    }
    Item {
        id: middle
        anchors { top: rule.bottom; bottom: input.visible ? input.top : parent.bottom }
        width: parent.width
        clip: true

        Item {
            id: conversation
            width: parent.width
            height: view.heightToCome - middle.y - (input.visible ? input.height : 0)
            opacity: view.chat.showingHistory ? 0 : 1
            visible: opacity > 0
            Behavior on opacity { Quick {} }

            Transcript {
                id: transcript
                anchors.fill: parent
                visible: !view.chat.empty
                island: view.island
                chat: view.chat
                onFocusLost: input.takeFocus()
            }
            Suggestions {
                width: parent.width
                visible: view.chat.empty
                chat: view.chat
                onChosen: input.takeFocus()
            }
        }
        Loader {
            readonly property bool wanted: view.chat.showingHistory
            onWantedChanged: if (!wanted) input.takeFocus()

            width: parent.width
            height: conversation.height
            active: opacity > 0
            opacity: wanted ? 1 : 0
            y: OrvaneTheme.reduceMotion ? 0 : -12 * (1 - opacity)
            Behavior on opacity { Quick {} }
            sourceComponent: HistoryDrawer { island: view.island; chat: view.chat }
        }
    }
    InputBar {
        id: input
        // Keeps the field below the header while the card opens.
        y: Math.max(parent.height - height, middle.y + 48)
        width: parent.width
        visible: !view.chat.showingHistory
        chat: view.chat
    }
}
