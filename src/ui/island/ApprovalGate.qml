// Decides when an approval can be given: after the time to think, and once its text was read to the end.
import QtQuick
import Orvane

QtObject {
    id: gate

    required property var approval
    required property Flickable preview

    readonly property bool open: progress >= 1 && wasRead
    // The time to think is over, but the text was not read to its end.
    readonly property bool unread: progress >= 1 && !wasRead
    readonly property real progress: remaining <= 0 || total <= 0 ? 1 : 1 - remaining / total
    readonly property bool wasRead: reading.done

    readonly property double total: approval.readyAt.getTime() - shownAt
    property double shownAt: Date.now()
    property double remaining: total

    // The person has read all of it. Not sent if another window asks for the approval: this one then shows only a summary.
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

    // Another approval may take the place of this one.
    readonly property string name: String(approval.id)
    onNameChanged: {
        shownAt = Date.now()
        remaining = total
        reading.again()
    }
}
