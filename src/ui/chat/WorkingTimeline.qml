// The work in progress: the steps so far, and the present one.
import QtQuick
import Orvane

Item {
    id: timeline

    required property var row
    required property IslandModel island

    implicitHeight: content.height

    OrvaneMark { y: 1; active: true }
    Column {
        id: content
        x: 23
        width: parent.width - x
        spacing: 5

        Repeater {
            model: timeline.row.steps
            StepLine {
                required property var modelData
                width: content.width
                step: modelData
            }
        }
        ShimmerText {
            width: Math.min(Math.ceil(implicitWidth), content.width)
            text: timeline.row.html
        }
        OrvaneButton {
            visible: title
            title: timeline.island.openQuestion
            tint: OrvaneTheme.approval
            prominent: true
            onClicked: timeline.island.goToQuestion()
        }
    }
}
