// The recent conversations, to open or delete them.
import QtQuick
import QtQuick.Layouts
import Orvane

FocusScope {
    id: drawer

    required property IslandModel island
    required property ChatModel chat
    readonly property var threads: chat.threads
    property int places
    onThreadsChanged: places = Math.max(places, threads.length)

    Component.onCompleted: forceActiveFocus()
    Keys.onDownPressed: goTo(0)

    function goTo(place) {
        if (place >= 0 && place < threads.length) rows.itemAt(place).forceActiveFocus(Qt.TabFocusReason)
    }

    RowLayout {
        id: title
        x: 16
        width: parent.width - 32
        height: 35

        PlainText {
            Layout.fillWidth: true
            text: Texts.axRecentChats
            font: OrvaneTheme.caption(11.5)
            color: OrvaneTheme.textSecondary
            Accessible.role: Accessible.Heading
        }
        PressArea {
            id: clear
            readonly property bool armed: drawer.chat.confirmingClearAll

            visible: drawer.threads.length > 0
            label: armed ? Texts.chatClearConfirm : Texts.chatClearAll
            leftPadding: 9
            rightPadding: 9
            topPadding: 3
            bottomPadding: 4
            contentItem: PlainText {
                text: clear.label
                font: OrvaneTheme.caption(11)
                color: clear.armed ? "white" : OrvaneTheme.danger
                Accessible.ignored: true
            }
            background: Rectangle {
                radius: height / 2
                color: OrvaneTheme.faded(OrvaneTheme.danger, clear.armed ? 0.85 : 0.14 + 0.08 * clear.lit)
                Behavior on color { ColorAnimation { duration: 120 } }
            }
            onClicked: drawer.chat.clearAllThreads()
            // The second click of a double click must not confirm the question that the first one asked.
            onDoubleClicked: {}
        }
    }
    Rectangle {
        id: rule
        y: title.height
        width: parent.width
        height: 1
        color: OrvaneTheme.hairline
    }
    Column {
        visible: drawer.threads.length === 0
        anchors { horizontalCenter: parent.horizontalCenter; verticalCenter: parent.verticalCenter; verticalCenterOffset: 18 }
        spacing: 6

        OrvaneIcon {
            anchors.horizontalCenter: parent.horizontalCenter
            name: "bubble.left.and.bubble.right"
            size: 18
            weight: Font.Normal
            color: OrvaneTheme.textTertiary
        }
        PlainText { text: Texts.chatNoHistory; font: OrvaneTheme.caption(12); color: OrvaneTheme.textTertiary }
    }
    KeyboardInView { list: list }
    Flickable {
        id: list
        anchors { top: rule.bottom; bottom: parent.bottom; bottomMargin: 6; left: parent.left; right: parent.right }
        contentHeight: column.height + 14
        boundsBehavior: Flickable.StopAtBounds
        clip: true

        Column {
            id: column
            x: 12
            y: 8
            width: parent.width - 24
            spacing: 4

            // A row is a place, not a conversation, so that the view and the focus stay when a conversation is deleted.
            Repeater {
                id: rows
                model: drawer.places
                delegate: PressArea {
                    id: row
                    required property int index
                    readonly property var thread: drawer.threads[index] ?? { title: "", when: "" }

                    visible: index < drawer.threads.length
                    width: column.width
                    height: 38
                    label: thread.title
                    isRow: true
                    leftPadding: 10
                    rightPadding: 4
                    Accessible.description: thread.when
                    Keys.onUpPressed: drawer.goTo(index - 1)
                    Keys.onDownPressed: drawer.goTo(index + 1)
                    onClicked: drawer.chat.selectThread(thread.id)

                    contentItem: RowLayout {
                        spacing: 8
                        Rectangle {
                            implicitWidth: 6
                            implicitHeight: 6
                            radius: 3
                            antialiasing: true
                            color: row.thread.current ? OrvaneTheme.listening : Qt.rgba(1, 1, 1, 0.18)
                        }
                        PlainText {
                            Layout.fillWidth: true
                            text: row.label
                            font: OrvaneTheme.body(12.5)
                            color: row.thread.current || row.hovered ? OrvaneTheme.textPrimary : OrvaneTheme.textSecondary
                            Accessible.ignored: true
                        }
                        PlainText {
                            text: row.thread.when
                            font: OrvaneTheme.caption(10)
                            color: OrvaneTheme.textTertiary
                            Accessible.ignored: true
                        }
                        IconButton {
                            icon.name: "trash"
                            size: 10.5
                            color: OrvaneTheme.textTertiary
                            label: Texts.axDeleteChat
                            Accessible.description: row.label
                            onClicked: drawer.chat.deleteThread(row.thread.id)
                            // The second click of a double click must not delete the conversation that moved up.
                            onDoubleClicked: {}
                        }
                    }
                    background: Rectangle {
                        radius: 10
                        color: Qt.rgba(1, 1, 1, (row.thread.current ? 0.08 : 0.03) + 0.03 * row.lit)
                    }
                }
            }
        }
    }
    Item {
        anchors { fill: list; leftMargin: 12; rightMargin: 12 }
        Shade { island: drawer.island; visible: !list.atYBeginning }
        Shade { island: drawer.island; visible: !list.atYEnd; below: true }
    }
}
