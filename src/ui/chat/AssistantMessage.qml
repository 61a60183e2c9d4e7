// An answer: its steps, its text, and buttons that appear under the pointer.
import QtQuick
import Orvane

Item {
    id: message

    required property IslandModel island
    required property ChatModel chat
    required property var row

    // The buttons lie in the gap to the next message.
    implicitHeight: content.height + 8

    HoverHandler { id: hover; margin: 8 }

    // Beside the first line.
    OrvaneMark { y: steps.visible ? 0 : 3 }
    Column {
        id: content
        x: 23
        width: parent.width - x
        spacing: 6

        StepsDisclosure {
            id: steps
            visible: message.row.summary !== ""
            width: parent.width
            steps: message.row.steps
            summary: message.row.summary
            open: message.row.showsSteps
        }
        SpokenWords {
            width: parent.width
            speaker: "Orvane"
            text: message.row.html
            onLinkOpened: link => message.island.openLink(link)
        }
    }
    Row {
        x: content.x - 5
        y: content.height - 1
        z: 1
        spacing: 4
        opacity: hover.hovered || copy.visualFocus || insert.visualFocus ? 1 : 0
        Behavior on opacity { Quick {} }

        IconButton {
            id: copy
            implicitWidth: 22
            implicitHeight: 20
            icon.name: "doc.on.doc"
            size: 10
            color: OrvaneTheme.textTertiary
            label: Texts.copy
            onClicked: message.chat.copy(message.row.index)
        }
        IconButton {
            id: insert
            visible: message.island.canInsert
            implicitWidth: 22
            implicitHeight: 20
            icon.name: "text.insert"
            size: 10
            color: OrvaneTheme.textTertiary
            label: Texts.insert
            onClicked: message.chat.insert(message.row.index)
        }
    }
}
