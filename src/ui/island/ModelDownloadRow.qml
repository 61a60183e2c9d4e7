// The progress of a model that is being downloaded or loaded.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: row

    required property var card

    Accessible.role: Accessible.ProgressBar
    Accessible.name: card.text

    RowLayout {
        id: line
        x: 16
        y: 7
        width: parent.width - 32
        spacing: 8

        ThinkingRing { Layout.preferredWidth: 12; Layout.preferredHeight: 12 }
        PlainText { Layout.fillWidth: true; text: row.card.text; font: OrvaneTheme.body(12); Accessible.ignored: true }
        PlainText { text: row.card.detail; font: OrvaneTheme.mono(10); color: OrvaneTheme.textTertiary }
    }
    Rectangle {
        x: 16
        anchors.top: line.bottom
        anchors.topMargin: 5
        width: parent.width - 32
        height: 3
        radius: 1.5
        color: Qt.rgba(1, 1, 1, 0.1)

        Rectangle {
            width: Math.max(parent.width * row.card.fraction, height)
            height: 3
            radius: 1.5
            color: OrvaneTheme.thinkingB
            Behavior on width { Quick {} }
        }
    }
}
