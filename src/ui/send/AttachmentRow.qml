// One file that is sent along.
import QtQuick
import QtQuick.Layouts
import Orvane

Rectangle {
    id: row

    required property var modelData

    implicitHeight: words.implicitHeight + 8
    radius: 10
    color: OrvaneTheme.faded(OrvaneTheme.ink, 0.05)

    RowLayout {
        anchors { fill: parent; leftMargin: 10; rightMargin: 10 }
        spacing: 10

        FileFace { icon: row.modelData.icon; implicitWidth: 28; implicitHeight: 28 }
        ColumnLayout {
            id: words
            Layout.fillWidth: true
            spacing: 0
            // Not cut off, because the real type of a file may stand at the end of a long name.
            InkText { Layout.fillWidth: true; text: row.modelData.name; font: OrvaneTheme.title(13); wrapMode: Text.Wrap; elide: Text.ElideNone }
            InkText { Layout.fillWidth: true; visible: text; text: row.modelData.detail; font: OrvaneTheme.body(11); pale: true; elide: Text.ElideMiddle }
        }
    }
}
