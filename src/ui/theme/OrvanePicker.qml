// Chooses one of several options from a list that opens on a press.
import QtQuick
import QtQuick.Templates as T
import Orvane

T.ComboBox {
    id: control

    required property string label
    readonly property bool dark: OrvaneTheme.dark

    implicitWidth: Math.ceil(chosen.implicitWidth) + 40
    implicitHeight: 30
    hoverEnabled: true
    opacity: enabled ? 1 : 0.45
    Accessible.name: label
    // The chosen option, or the highlighted one in the open list. Screen readers do not find it by themselves.
    Accessible.description: popup.visible && highlightedIndex >= 0 ? textAt(highlightedIndex) : displayText

    contentItem: PlainText {
        id: chosen
        leftPadding: 12
        rightPadding: 26
        verticalAlignment: Text.AlignVCenter
        text: control.displayText
        color: OrvaneTheme.ink
        Accessible.ignored: true
    }
    indicator: OrvaneIcon {
        x: control.width - width - 8
        anchors.verticalCenter: parent.verticalCenter
        name: "chevron.right"
        rotation: 90
        size: 10
        color: OrvaneTheme.paleInk
    }
    background: Rectangle {
        radius: 7
        color: control.dark ? Qt.rgba(1, 1, 1, control.hovered || control.down ? 0.16 : 0.12) : control.hovered || control.down ? "#f6f6f8" : "white"
        border { width: control.visualFocus ? 1.5 : 1; color: control.visualFocus ? OrvaneTheme.listening : control.dark ? Qt.rgba(1, 1, 1, 0.1) : Qt.rgba(0, 0, 0, 0.12) }
    }

    delegate: T.ItemDelegate {
        id: option
        required property int index
        required property string modelData

        width: ListView.view.width
        height: 30
        highlighted: control.highlightedIndex === index
        hoverEnabled: true
        Accessible.name: modelData
        Accessible.selectable: true
        Accessible.selected: control.currentIndex === index
        contentItem: PlainText {
            leftPadding: 26
            rightPadding: 12
            verticalAlignment: Text.AlignVCenter
            text: option.modelData
            color: option.highlighted ? "white" : OrvaneTheme.ink
            Accessible.ignored: true
        }
        background: Rectangle {
            radius: 6
            color: option.highlighted ? OrvanePalette.indigo : "transparent"

            OrvaneIcon {
                x: 7
                anchors.verticalCenter: parent.verticalCenter
                visible: control.currentIndex === option.index
                name: "checkmark"
                size: 10
                color: option.highlighted ? "white" : OrvaneTheme.ink
            }
        }
    }
    popup: T.Popup {
        // Below the field, and as wide as the longest option.
        width: Math.max(control.width, longest.width + 56)
        x: control.width - width
        y: control.height + 4
        height: Math.min(options.contentHeight + 10, 340)
        margins: 10
        padding: 5
        contentItem: ListView {
            id: options
            clip: true
            implicitHeight: contentHeight
            model: control.delegateModel
            currentIndex: control.highlightedIndex
            boundsBehavior: Flickable.StopAtBounds
            highlightMoveDuration: 0
        }
        background: Rectangle {
            radius: 10
            color: control.dark ? "#2b2c31" : "#fbfbfc"
            border { width: 1; color: control.dark ? Qt.rgba(1, 1, 1, 0.14) : Qt.rgba(0, 0, 0, 0.16) }
        }
        enter: Transition { NumberAnimation { property: "opacity"; from: 0; to: 1; duration: 90 } }
    }
    TextMetrics {
        id: longest
        font: OrvaneTheme.body(13)
        text: [...control.model].sort((a, b) => b.length - a.length)[0] ?? ""
    }
}
