// One step of a request: its status, its title and its result.
import QtQuick
import QtQuick.Layouts
import Orvane

RowLayout {
    id: line

    required property var step

    spacing: 7

    Item {
        implicitWidth: 12
        implicitHeight: 14
        OrvaneIcon {
            anchors.centerIn: parent
            name: line.step.icon
            size: 9
            weight: Font.Bold
            color: line.step.color
        }
    }
    PlainText {
        Layout.fillWidth: true
        Layout.maximumWidth: Math.ceil(implicitWidth)
        text: line.step.title
        font: OrvaneTheme.caption(11)
        color: OrvaneTheme.textSecondary
    }
    PlainText {
        Layout.fillWidth: true
        text: line.step.detail
        font: OrvaneTheme.caption(10.5)
        color: OrvaneTheme.textTertiary
    }
}
