// Whether the person had all of a text before them, also where it scrolls. It counts once the text stands still: while it is
// laid out it may seem to end early.
import QtQuick

QtObject {
    id: reading

    // Where it scrolls.
    required property Flickable place
    property bool done

    // Another text stands there now.
    function again() {
        done = false
        settling.restart()
    }
    // A page further, for those who press a button and do not scroll.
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
