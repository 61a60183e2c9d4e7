// The steps behind an answer, folded into a summary until the person opens them.
import QtQuick
import Orvane

Column {
    id: disclosure

    required property var steps
    required property string summary
    property bool open

    spacing: 5

    PressArea {
        label: disclosure.summary
        onClicked: disclosure.open = !disclosure.open
        isOn: disclosure.open

        contentItem: Row {
            spacing: 5
            OrvaneIcon {
                visible: disclosure.steps.length > 0
                anchors.verticalCenter: parent.verticalCenter
                name: "chevron.right"
                size: 8
                weight: Font.Bold
                color: OrvaneTheme.textTertiary
                rotation: disclosure.open ? 90 : 0
                Behavior on rotation { Quick {} }
            }
            StepDots {
                anchors.verticalCenter: parent.verticalCenter
                steps: disclosure.steps
            }
            PlainText {
                text: disclosure.summary
                font: OrvaneTheme.caption(10.5)
                color: OrvaneTheme.textTertiary
                Accessible.ignored: true
            }
        }
    }
    Item {
        width: parent.width
        height: disclosure.open ? lines.height : 0
        visible: height > 0
        clip: true
        Behavior on height { Quick {} }

        Column {
            id: lines
            x: 2
            width: parent.width - 2
            spacing: 4
            opacity: disclosure.open ? 1 : 0
            Behavior on opacity { Quick {} }

            Repeater {
                model: disclosure.open || lines.opacity > 0 ? disclosure.steps : []
                StepLine {
                    required property var modelData
                    width: lines.width
                    step: modelData
                }
            }
        }
    }
}
