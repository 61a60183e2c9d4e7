// Lies over something that has just come, and takes the clicks that were meant for what stood there before: the second
// of a double click, or one on its way while a card changed.
import QtQuick

MouseArea {
    id: cover

    function begin() { fresh.restart() }

    anchors.fill: parent
    z: 100
    visible: fresh.running
    Accessible.ignored: true
    Component.onCompleted: begin()

    Timer { id: fresh; interval: 500 }
}
