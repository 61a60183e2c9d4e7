// The conversations of the last time: open one, delete one, or all of them.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: drawer

    required property ChatModel chat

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

            visible: drawer.chat.threads.length > 0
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
        visible: drawer.chat.threads.length === 0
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
    ListView {
        anchors { top: rule.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        leftMargin: 12
        topMargin: 8
        bottomMargin: 12
        spacing: 4
        clip: true
        model: drawer.chat.threads

        delegate: PressArea {
            id: row
            required property var modelData

            width: ListView.view.width - 24
            height: 38
            label: modelData.title
            leftPadding: 10
            rightPadding: 4
            onClicked: drawer.chat.selectThread(modelData.id)

            contentItem: RowLayout {
                spacing: 8
                Rectangle {
                    implicitWidth: 6
                    implicitHeight: 6
                    radius: 3
                    antialiasing: true
                    color: row.modelData.current ? OrvaneTheme.listening : Qt.rgba(1, 1, 1, 0.18)
                }
                PlainText {
                    Layout.fillWidth: true
                    text: row.modelData.title
                    font: OrvaneTheme.body(12.5)
                    color: row.modelData.current || row.hovered ? OrvaneTheme.textPrimary : OrvaneTheme.textSecondary
                    Accessible.ignored: true
                }
                PlainText {
                    text: row.modelData.when
                    font: OrvaneTheme.caption(10)
                    color: OrvaneTheme.textTertiary
                }
                IconButton {
                    icon.name: "trash"
                    size: 10.5
                    color: OrvaneTheme.textTertiary
                    label: Texts.axDeleteChat
                    onClicked: drawer.chat.deleteThread(row.modelData.id)
                }
            }
            background: Rectangle {
                radius: 10
                color: Qt.rgba(1, 1, 1, (row.modelData.current ? 0.08 : 0.03) + 0.03 * row.lit)
            }
        }
    }
}
