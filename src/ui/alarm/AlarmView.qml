// The alarm that rings: its time, its label, and the buttons to stop or snooze it.
import QtQuick
import QtQuick.Layouts
import Orvane

FloatingPanel {
    id: panel

    required property AlarmModel alarm
    readonly property color accent: "#ff9e0a"

    corner: 28
    inset: 26
    focus: true
    Keys.onReturnPressed: alarm.stop()
    Keys.onEnterPressed: alarm.stop()

    FirstMoments { id: fresh; parent: panel }
    Connections { target: panel.alarm; function onChanged() { fresh.begin() } }

    ColumnLayout {
        width: 288
        spacing: 14

        OrvaneIcon {
            id: bell
            Layout.alignment: Qt.AlignHCenter
            name: "alarm.waves.left.and.right.fill"
            size: 34
            color: panel.accent
            opacity: pulse.opacity
            Pulse { id: pulse; target: bell }
        }
        InkText {
            Layout.alignment: Qt.AlignHCenter
            text: panel.alarm.time
            font: OrvaneTheme.title(44)
        }
        InkText {
            Layout.fillWidth: true
            text: panel.alarm.label
            pale: true
            font: OrvaneTheme.caption(15)
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
            maximumLineCount: 2
        }
        Row {
            Layout.alignment: Qt.AlignHCenter
            spacing: 10
            PreviewButton { title: Texts.alarmSnooze; onClicked: panel.alarm.snooze() }
            PreviewButton { title: Texts.alarmStop; icon.name: "stop.fill"; accent: panel.accent; onClicked: panel.alarm.stop() }
        }
    }
}
