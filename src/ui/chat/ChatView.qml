// The chat card: a head, the conversation (or what there is instead of one), and the place to type.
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
    Component.onCompleted: {
        chat.opened()
        input.takeFocus()
    }

    // A field of several lines takes its room from the screen, not from the conversation.
    readonly property real typed: input.visible ? input.implicitHeight - 52 : -52
    readonly property real wantedHeight: (chat.showingHistory ? chat.historyHeight
        : chat.empty ? 48 : Math.min(transcript.contentHeight, chat.bodyMaxHeight)) + typed
    onWantedHeightChanged: island.setChatContentHeight(wantedHeight)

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

        Transcript {
            id: transcript
            anchors.fill: parent
            visible: !view.chat.empty && !view.chat.showingHistory
            island: view.island
            chat: view.chat
        }
        Suggestions {
            width: parent.width
            visible: view.chat.empty && !view.chat.showingHistory
            chat: view.chat
            onChosen: input.takeFocus()
        }
        HistoryDrawer {
            width: parent.width
            height: parent.height
            chat: view.chat
            opacity: view.chat.showingHistory ? 1 : 0
            visible: opacity > 0
            y: OrvaneTheme.reduceMotion ? 0 : -12 * (1 - opacity)
            Behavior on opacity { Quick {} }
        }
    }
    InputBar {
        id: input
        anchors.bottom: parent.bottom
        width: parent.width
        visible: !view.chat.showingHistory
        chat: view.chat
    }
}
