// Lies over something new, and takes clicks that were meant for what was there before: the second one of a double click, or
// one that came while a card changed.
import QtQuick

MouseArea {

    function begin() { fresh.restart() }

    anchors.fill: parent
    z: 100
    visible: fresh.running
    Accessible.ignored: true
    Component.onCompleted: begin()

    Timer { id: fresh; interval: 500 }
}
