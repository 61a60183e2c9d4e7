// The base of every button: pointer, keyboard, tip and name for screen readers. It draws nothing itself.
import QtQuick
import QtQuick.Templates as T
import Orvane

T.AbstractButton {
    id: button

    // Shown as a tip, and read out by screen readers.
    required property string label
    // How strongly the control lights up under the pointer.
    readonly property real lit: !enabled ? 0 : down ? 1 : hovered ? 0.5 : 0

    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.role: Accessible.Button
    Accessible.name: label
    Accessible.onPressAction: button.clicked()
    // The state of a button that can be on or off. A press does not change it; its owner does.
    property var isOn
    checkable: isOn !== undefined
    checked: isOn ?? false
    onToggled: checked = Qt.binding(() => isOn ?? false)
    // Only Space presses an option, because Return belongs to the button that confirms everything.
    property bool isOption: false
    Keys.onReturnPressed: event => confirm(event)
    Keys.onEnterPressed: event => confirm(event)
    function confirm(event) {
        event.accepted = !isOption
        if (!isOption && !event.isAutoRepeat) clicked()
    }
    // A held key repeats, and each repeat would release the button and press it again.
    Keys.onSpacePressed: event => event.accepted = event.isAutoRepeat
    Keys.onReleased: event => event.accepted = event.isAutoRepeat

    implicitWidth: contentItem ? Math.ceil(contentItem.implicitWidth) + leftPadding + rightPadding : 0
    implicitHeight: contentItem ? Math.ceil(contentItem.implicitHeight) + topPadding + bottomPadding : 0

    // Shows a tip if the label cannot be read on the button itself, but not right after a press.
    property bool tipped: false
    property bool known: false
    onPressed: known = true
    onHoveredChanged: if (!hovered) known = false
    Loader {
        active: button.tipped && button.hovered && !button.known
        anchors.fill: parent
        sourceComponent: Item { Tip { text: button.label; shown: true } }
    }

    // The frame of the keyboard's focus. It lies around a button, but inside a row, because the list would cut it off.
    property bool isRow: false
    Rectangle {
        visible: button.visualFocus
        anchors.fill: parent
        anchors.margins: button.isRow ? 0 : -2
        radius: (button.background?.radius ?? button.height / 2) + (button.isRow ? 0 : 2)
        color: "transparent"
        border.width: 1.5
        border.color: OrvaneTheme.faded(OrvaneTheme.listening, 0.8)
    }
}
