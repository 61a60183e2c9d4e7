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

        // The message that is being read, and where.
        property Item read
        property real readAt
        function look() {
            // Between two of them stays the one before.
            let there = itemAt(width / 2, contentY + height / 2)
            if (there) read = there
            readAt = read ? read.y - contentY : 0
        }
        // Who went up a little stays there until something comes.
        function rest() {
            look()
            slide.stop()
            transcript.lag = end - contentY
        }
        onContentYChanged: if (moving) look()
        onMovementEnded: rest()
        onContentHeightChanged: if (transcript.lag && !moving && !slide.running) slide.start()
        // Where the person goes counts at once; what only grows is looked at when it has.
        onAtEndChanged: if (moving) transcript.chat.scrolled(atEnd, true); else Qt.callLater(tellEnd)
        function tellEnd() { transcript.chat.scrolled(atEnd, false) }

        delegate: Loader {
            id: row

            required property int index
            required property string kind
            required property string html
            required property var steps
            required property string summary
            required property bool showsSteps
            required property var approval
            // The list itself sets its rows to the left rim.
            transform: Translate { x: 16 }
            width: ListView.view.width - 32
            Component.onCompleted: ReadingOrder.place(row, list.itemAtIndex(index + 1), list.itemAtIndex(index - 1))
            // Letters that stand between two pixels look bolder than others.
            height: item ? Math.ceil(item.implicitHeight) : 0
            // The roles arrive one after another.
            sourceComponent: kind === "user" ? user : kind === "assistant" ? assistant
                : kind === "approval" && approval ? approvalRow : working

            // Not a transition of the list, which forgets rows that grow meanwhile.
            ListView.onAdd: if (!OrvaneTheme.reduceMotion) appearing.start()
            NumberAnimation { id: appearing; target: row; property: "opacity"; from: 0; to: 1; duration: 180 }

            Component { id: user; UserMessage { row: parent } }
            Component { id: assistant; AssistantMessage { row: parent; island: transcript.island; chat: transcript.chat } }
            Component { id: approvalRow; InlineApproval { approval: parent.approval; island: transcript.island } }
            Component { id: working; WorkingTimeline { row: parent; island: transcript.island } }
        }
    }
    KeyboardInView {
        list: list
        onMoved: {
            transcript.chat.scrolled(list.atEnd, true)
            list.rest()
        }
    }
    function turnPage(back) {
        list.flick(0, (back ? 1 : -1) * Math.sqrt(1.6 * list.flickDeceleration * list.height))
    }

    // Rows come, grow and go, and the list moves others aside for them. Before each picture it is put right: the newest
    // words are in view, or what the person reads above stays where it was.
    Connections {
        target: transcript.Window.window
        function onAfterAnimating() { transcript.settle() }
    }
    function settle() {
        if (heightBefore >= 0) {
            let grown = list.contentHeight - heightBefore
            heightBefore = -1
            slideIn(lag + grown)
        }
        if (list.moving) return
        if (chat.followsLatest) {
            // A row that grows to many times the view can make the list lose it.
            if (list.count > 0 && !list.itemAtIndex(0)) list.positionViewAtBeginning()
            list.contentY = list.end - lag
        }
        else if (list.read) list.contentY = list.read.y - list.readAt
    }

    // What is new slides in from below: how far it still has to go.
    property real lag
    onLagChanged: settle()
    NumberAnimation { id: slide; target: transcript; property: "lag"; to: 0; duration: 280; easing.type: Easing.OutCubic }
    function slideIn(way) {
        let most = Math.min(contentHeight - list.height, 2 * list.height)
        lag = OrvaneTheme.reduceMotion ? 0 : Math.max(0, Math.min(way, most))
        slide.restart()
    }
    // Of the rows, until new ones have found their own.
    property real heightBefore: -1
    Connections {
        target: transcript.chat
        function onRowsAboutToBeInserted() {
            if (transcript.heightBefore < 0) transcript.heightBefore = list.contentHeight
        }
        // Another conversation is there at once.
        function onModelReset() {
            slide.stop()
            transcript.lag = 0
        }
    }

    // The words fade out towards the head of the card and the field below. The card's rim does not.
    Item {
        anchors { fill: parent; leftMargin: 1; rightMargin: 1 }
        Shade { island: transcript.island; visible: !list.atYBeginning }
        Shade { island: transcript.island; visible: !list.atYEnd; below: true; covered: (jump.height + 6) * jump.opacity }
    }
    PressArea {
        id: jump
        // In room of its own, and not over somebody's words.
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 4 }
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
            transcript.slideIn(list.end - list.contentY)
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
