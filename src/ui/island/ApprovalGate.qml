// When an approval may be given: after the time to think, and for instructions once they were read to their end.
import QtQuick
import Orvane

QtObject {
    id: gate

    required property var approval
    // The place where the preview scrolls.
    required property Flickable preview

    readonly property bool open: progress >= 1 && wasRead
    // Only the reading is missing.
    readonly property bool unread: progress >= 1 && !wasRead
    readonly property real progress: remaining <= 0 || total <= 0 ? 1 : 1 - remaining / total
    property bool wasRead: !approval.isReadWhole

    readonly property double total: approval.readyAt.getTime() - shownAt
    property double shownAt: Date.now()
    property double remaining: total

    readonly property Timer countdown: Timer {
        running: gate.remaining > 0
        repeat: true
        interval: 50
        onTriggered: gate.remaining = gate.approval.readyAt.getTime() - Date.now()
    }
    readonly property Connections reading: Connections {
        target: gate.preview
        function onAtYEndChanged() { gate.look() }
        function onContentHeightChanged() { gate.look() }
    }

    function look() {
        if (preview.height > 0 && preview.contentHeight > 0 && preview.atYEnd) wasRead = true
    }
    Component.onCompleted: look()
}
