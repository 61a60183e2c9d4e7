// The conversation. Rows are built from the newest upwards and only as far as they are seen, so a long one opens
// as fast as a short one; it stays with the newest words until the person scrolls away from them.
import QtQuick
import Orvane

Item {
    id: transcript

    required property IslandModel island
    required property ChatModel chat

    // What it would take to show everything.
    readonly property real contentHeight: list.contentHeight + list.topMargin + list.bottomMargin

    ListView {
        id: list

        // What makes it up changes bit by bit: it is right once all of it has.
        readonly property real end: originY + contentHeight - height + bottomMargin
        readonly property bool atEnd: contentY >= end - 24

        anchors.fill: parent
        verticalLayoutDirection: ListView.BottomToTop
        topMargin: 14
        bottomMargin: 14
        spacing: 14
        clip: true
        // Enough for the card to know its height.
        cacheBuffer: 400
        boundsBehavior: Flickable.StopAtBounds
        model: transcript.chat

        // The message that is being read, and where: what grows below it must not push it away.
        property Item read
        property real readAt
        onContentYChanged: if (moving) {
            read = itemAt(width / 2, contentY + height / 2) ?? read
            readAt = read ? read.y - contentY : 0
        }

        onAtEndChanged: Qt.callLater(transcript.tellEnd)
        onHeightChanged: transcript.follow()
        onContentHeightChanged: transcript.follow()
        onEndChanged: Qt.callLater(transcript.follow)
        Component.onCompleted: positionViewAtBeginning()

        delegate: Loader {
            id: row

            required property int index
            required property string kind
            required property string html
            required property var steps
            required property string summary
            required property var approval
            x: 16
            width: ListView.view.width - 32
            // The roles arrive one after another.
            sourceComponent: kind === "user" ? user : kind === "assistant" ? assistant
                : kind === "approval" && approval ? approvalRow : working

            // Not a transition of the list, which forgets rows that grow meanwhile.
            ListView.onAdd: if (!OrvaneTheme.reduceMotion) appearing.start()
            NumberAnimation { id: appearing; target: row; property: "opacity"; from: 0; to: 1; duration: 180 }

            Component { id: user; UserMessage { row: parent } }
            Component { id: assistant; AssistantMessage { row: parent; island: transcript.island; chat: transcript.chat } }
            Component { id: approvalRow; InlineApproval { approval: parent.approval; island: transcript.island } }
            Component { id: working; WorkingTimeline { row: parent } }
        }
    }
    KeyboardInView {
        list: list
        onMoved: transcript.chat.scrolled(list.atEnd, true)
    }
    function turnPage(back) {
        list.flick(0, (back ? 1 : -1) * Math.sqrt(1.6 * list.flickDeceleration * list.height))
    }
    function tellEnd() { chat.scrolled(list.atEnd, list.moving) }
    function follow() {
        if (chat.followsLatest && !list.moving) list.contentY = list.end
    }
    Connections {
        target: list.read
        function onYChanged() {
            if (!transcript.chat.followsLatest && !list.moving) list.contentY = list.read.y - list.readAt
        }
    }
    Connections {
        target: transcript.chat
        function onChanged() { Qt.callLater(transcript.follow) }
    }

    // The words fade out towards the head of the card and the field below.
    Shade { island: transcript.island; visible: !list.atYBeginning }
    Shade { island: transcript.island; visible: !list.atYEnd; below: true }
    PressArea {
        id: jump
        anchors { right: parent.right; bottom: parent.bottom; rightMargin: 14; bottomMargin: 8 }
        label: Texts.scrollToBottom
        leftPadding: 11
        rightPadding: 11
        topPadding: 5
        bottomPadding: 5
        opacity: transcript.chat.followsLatest || list.atEnd ? 0 : 1
        visible: opacity > 0
        scale: 0.92 + 0.08 * opacity
        Behavior on opacity { Quick {} }
        onClicked: {
            transcript.chat.followLatest()
            transcript.follow()
        }

        contentItem: Row {
            spacing: 5
            OrvaneIcon { anchors.verticalCenter: parent.verticalCenter; name: "arrow.down"; size: 9.5; weight: Font.Bold }
            PlainText { text: Texts.scrollToBottom; font: OrvaneTheme.caption(11.5); Accessible.ignored: true }
        }
        background: Item {
            SoftShadow { anchors { fill: pill; topMargin: 3; bottomMargin: -3 } radius: pill.radius; blur: 8; color: Qt.rgba(0, 0, 0, 0.35) }
            Rectangle {
                id: pill
                anchors.fill: parent
                radius: height / 2
                color: Qt.lighter("#303137", 1 + 0.2 * jump.lit)
                border { width: 1; color: OrvaneTheme.hairline }
            }
        }
    }
}
