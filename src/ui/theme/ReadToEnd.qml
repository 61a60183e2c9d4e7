// Whether the person has seen all of a text, even if it scrolls. This counts once the text stands still, because it may
// seem to end early while it is being laid out.
import QtQuick

QtObject {
    id: reading

    // The area in which the text scrolls.
    required property Flickable place
    property bool done

    // Call this when the text has changed.
    function again() {
        done = false
        settling.restart()
    }
    // Scrolls one page further, for a person who presses a button instead of scrolling.
    function readOn() {
        place.contentY = Math.max(0, Math.min(place.contentY + place.height - 20, place.contentHeight - place.height))
        settling.restart()
    }

    readonly property Timer settling: Timer {
        interval: 400
        running: true
        onTriggered: if (reading.place.atYEnd) reading.done = true
    }
    readonly property Connections moves: Connections {
        target: reading.place
        function onAtYEndChanged() { reading.settling.restart() }
        function onContentHeightChanged() { reading.again() }
    }
}
