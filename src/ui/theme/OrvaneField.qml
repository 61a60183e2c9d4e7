// A text field with one line.
import QtQuick
import QtQuick.Templates as T
import Orvane

T.TextField {
    id: control

    required property string label
    readonly property bool dark: OrvaneTheme.dark

    implicitHeight: 30
    leftPadding: 10
    rightPadding: 10
    verticalAlignment: TextInput.AlignVCenter
    font: OrvaneTheme.body(13)
    color: OrvaneTheme.ink
    selectionColor: OrvanePalette.indigo
    selectedTextColor: "white"
    selectByMouse: true
    Accessible.name: label

    background: Rectangle {
        radius: 7
        color: control.dark ? Qt.rgba(0, 0, 0, 0.22) : "white"
        border { width: control.activeFocus ? 1.5 : 1; color: control.activeFocus ? OrvanePalette.indigo : control.dark ? Qt.rgba(1, 1, 1, 0.12) : Qt.rgba(0, 0, 0, 0.14) }
    }
    PlainText {
        anchors { fill: parent; leftMargin: 10; rightMargin: 10 }
        verticalAlignment: Text.AlignVCenter
        visible: !control.text && !control.preeditText
        text: control.placeholderText
        color: OrvaneTheme.faded(OrvaneTheme.ink, 0.4)
        Accessible.ignored: true
    }
}
