// When an approval may be given: after the time to think, and once its text was read to its end.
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
    readonly property bool wasRead: reading.done

    readonly property double total: approval.readyAt.getTime() - shownAt
    property double shownAt: Date.now()
    property double remaining: total

    // The person knows what they approve. Where another window asks them, this one shows no more than a summary.
    signal read()
    onWasReadChanged: if (wasRead && approval.approvesHere) read()

    function readOn() { reading.readOn() }

    readonly property Timer countdown: Timer {
        running: gate.remaining > 0
        repeat: true
        interval: 50
        onTriggered: gate.remaining = gate.approval.readyAt.getTime() - Date.now()
    }
    readonly property ReadToEnd reading: ReadToEnd { place: gate.preview }

    // The next one may come to stand in the same place.
    readonly property string name: String(approval.id)
    onNameChanged: {
        shownAt = Date.now()
        remaining = total
        reading.again()
    }
}
