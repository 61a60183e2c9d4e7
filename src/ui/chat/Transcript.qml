// The conversation. Rows are built from the newest upwards, and only the visible ones, so a long conversation opens as fast
// as a short one. The newest words stay in view until the person scrolls away.
import QtQuick
import Orvane

Item {
    id: transcript

    required property IslandModel island
    required property ChatModel chat

    // The height that would show everything.
    readonly property real contentHeight: list.contentHeight + list.topMargin + list.bottomMargin
    // The button that had the focus is gone.
    signal focusLost()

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
        // Loads enough rows for the card to know its height.
        cacheBuffer: 400
        boundsBehavior: Flickable.StopAtBounds
        model: transcript.chat

        // The message that is being read, and its place in the view.
        property Item read
        property real readAt
        function look() {
            // Between two messages, the previous one is kept.
            let there = itemAt(width / 2, contentY + height / 2)
            if (there) read = there
            readAt = read ? read.y - contentY : 0
        }
        // A person who scrolled up a little stays there until something new comes.
        function rest() {
            look()
            slide.stop()
            transcript.lag = end - contentY
        }
        onContentYChanged: if (moving) look()
        onMovementEnded: rest()
        onContentHeightChanged: if (transcript.lag && !moving && !slide.running) slide.start()
        // Scrolling by the person counts at once. If the list just grows, its end is checked afterwards.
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
            // The list always puts its rows at the left edge.
            transform: Translate { x: 16 }
            width: ListView.view.width - 32
            // An answered approval becomes another row.
            onLoaded: if (activeFocus) transcript.focusLost()
            Component.onCompleted: ReadingOrder.place(row, list.itemAtIndex(index + 1), list.itemAtIndex(index - 1))
            // Whole pixels, because letters between two pixels look bolder than others.
            height: item ? Math.ceil(item.implicitHeight) : 0
            // The roles change one after another, so `approval` may still be missing.
            sourceComponent: kind === "user" ? user : kind === "assistant" ? assistant
                : kind === "approval" && approval ? approvalRow : working

            // Not a transition of the list, because that forgets rows that grow meanwhile.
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

    // The list moves when rows come, grow or go. This corrects it before each frame: the newest words stay in view, or the
    // text that the person is reading stays in its place.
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
            // The list can lose a row that grows to many times the height of the view.
            if (list.count > 0 && !list.itemAtIndex(0)) list.positionViewAtBeginning()
            list.contentY = list.end - lag
        }
        else if (list.read) list.contentY = list.read.y - list.readAt
    }

    // How far new rows still have to slide in from below.
    property real lag
    onLagChanged: settle()
    NumberAnimation { id: slide; target: transcript; property: "lag"; to: 0; duration: 280; easing.type: Easing.OutCubic }
    function slideIn(way) {
        let most = Math.min(contentHeight - list.height, 2 * list.height)
        lag = OrvaneTheme.reduceMotion ? 0 : Math.max(0, Math.min(way, most))
        slide.restart()
    }
    // The height of all rows before new ones came; -1 if none came.
    property real heightBefore: -1
    Connections {
        target: transcript.chat
        function onRowsAboutToBeInserted() {
            if (transcript.heightBefore < 0) transcript.heightBefore = list.contentHeight
        }
        // Another conversation appears without sliding.
        function onModelReset() {
            slide.stop()
            transcript.lag = 0
        }
    }

    // Fades the text towards the header and the field, but not the rim of the card.
    Item {
        anchors { fill: parent; leftMargin: 1; rightMargin: 1 }
        Shade { island: transcript.island; visible: !list.atYBeginning }
        Shade { island: transcript.island; visible: !list.atYEnd; below: true; covered: (jump.height + 6) * jump.opacity }
    }
    PressArea {
        id: jump
        // The button has its own room, so that it covers no text.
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
