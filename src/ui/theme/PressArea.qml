// What every button is made of: pointer, keyboard, tip and name for screen readers in one place. Looks like
// nothing by itself.
import QtQuick
import QtQuick.Templates as T
import Orvane

T.AbstractButton {
    id: button

    // Shown as a tip and read to those who cannot see the button.
    required property string label
    // For controls that answer the pointer with light.
    readonly property real lit: !enabled ? 0 : down ? 1 : hovered ? 0.5 : 0

    hoverEnabled: true
    focusPolicy: Qt.TabFocus
    Accessible.role: Accessible.Button
    Accessible.name: label
    Accessible.onPressAction: button.clicked()
    // Of one that can be on or off, for screen readers too. Whether it changes, its owner decides.
    property var isOn
    checkable: isOn !== undefined
    checked: isOn ?? false
    onToggled: checked = Qt.binding(() => isOn ?? false)
    // Changes what is shown and no more: Space presses it, and Return is for the button that confirms it all.
    property bool isOption: false
    Keys.onReturnPressed: event => confirm(event)
    Keys.onEnterPressed: event => confirm(event)
    function confirm(event) {
        event.accepted = !isOption
        if (!isOption && !event.isAutoRepeat) clicked()
    }
    // A key that is held repeats, and each time would let go of the button and press it again.
    Keys.onSpacePressed: event => event.accepted = event.isAutoRepeat
    Keys.onReleased: event => event.accepted = event.isAutoRepeat

    implicitWidth: contentItem ? Math.ceil(contentItem.implicitWidth) + leftPadding + rightPadding : 0
    implicitHeight: contentItem ? Math.ceil(contentItem.implicitHeight) + topPadding + bottomPadding : 0

    // Only where the label is not to be read on the button itself, and not to those who have just pressed it.
    property bool tipped: false
    property bool known: false
    onPressed: known = true
    onHoveredChanged: if (!hovered) known = false
    Loader {
        active: button.tipped && button.hovered && !button.known
        anchors.fill: parent
        sourceComponent: Item { Tip { text: button.label; shown: true } }
    }

    // Only for those who move by keyboard. Around the button, or within a row that fills its list: that would cut it off.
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
