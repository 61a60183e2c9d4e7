// A row of a form: its words, then its state, and its controls. The rows of a section share one card.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: row

    required property var entry
    readonly property var control: entry.control
    readonly property bool hasWords: entry.title || entry.badge || entry.detail
    // The control takes all the width that the words leave.
    readonly property bool isWide: control.kind === "field" || control.kind === "progress"
    readonly property bool folds: control.kind === "disclosure"

    signal changed(var value)
    signal pressed(int button)

    implicitHeight: Math.max(parts.implicitHeight + 20, 44)

    Item {
        anchors.fill: parent
        clip: true

        OrvaneGlassCard {
            anchors { fill: parent; topMargin: row.entry.first ? 0 : -20; bottomMargin: row.entry.last ? 0 : -20 }
            radius: 12
        }
        Rectangle {
            visible: !row.entry.first
            x: 14
            width: parent.width - 28
            height: 1
            color: OrvaneTheme.faded(OrvaneTheme.ink, 0.08)
        }
    }

    RowLayout {
        id: parts
        anchors { left: parent.left; right: parent.right; leftMargin: 14; rightMargin: 14; verticalCenter: parent.verticalCenter }
        spacing: 12

        OrvaneIconBadge {
            visible: row.entry.hasIcon
            glyph: row.entry.glyph
            tint: row.entry.tint
            size: 28
            Layout.preferredWidth: 28
            Layout.preferredHeight: 28
        }
        ColumnLayout {
            visible: row.hasWords
            spacing: 3
            Layout.fillWidth: true
            Layout.maximumWidth: row.isWide ? 150 : Infinity
            Layout.minimumWidth: row.isWide ? 150 : 130

            Item {
                visible: row.entry.title || row.entry.badge
                Layout.fillWidth: true
                implicitWidth: Math.ceil(natural.advanceWidth) + 1 + (badge.visible ? badge.width + 7 : 0)
                implicitHeight: Math.max(title.text ? title.height : 0, badge.visible ? badge.height : 0)

                PlainText {
                    id: title
                    width: Math.min(Math.ceil(natural.advanceWidth) + 1, parent.width - (badge.visible ? badge.width + 7 : 0))
                    text: row.entry.title
                    color: OrvaneTheme.ink
                    wrapMode: Text.Wrap
                    // The control itself tells screen readers the title.
                    Accessible.ignored: !!row.control.kind && row.control.kind !== "progress"
                }
                TextMetrics { id: natural; font: title.font; text: title.text }
                Rectangle {
                    id: badge
                    readonly property color tint: row.entry.strongBadge ? OrvanePalette.indigo : OrvaneTheme.ink
                    visible: row.entry.badge
                    // On the first line.
                    x: title.text ? title.width + 7 : 0
                    y: title.text ? Math.round((title.height / title.lineCount - height) / 2) : 0
                    width: Math.ceil(word.implicitWidth) + 12
                    height: Math.ceil(word.implicitHeight) + 3
                    radius: height / 2
                    color: OrvaneTheme.faded(tint, row.entry.strongBadge ? 0.22 : 0.1)

                    PlainText {
                        id: word
                        anchors.centerIn: parent
                        text: row.entry.badge
                        font: OrvaneTheme.caption(10.5)
                        color: row.entry.strongBadge && !OrvaneTheme.dark ? OrvanePalette.indigo : OrvaneTheme.faded(OrvaneTheme.ink, row.entry.strongBadge ? 0.95 : 0.7)
                    }
                }
            }
            InkTextToCopy {
                visible: text
                Layout.fillWidth: true
                text: row.entry.detail
                font: OrvaneTheme.body(12)
                color: OrvaneTheme.paleInk
            }
        }
        PlainText {
            visible: text
            Layout.fillWidth: true
            Layout.maximumWidth: Math.min(Math.ceil(implicitWidth), 0.62 * row.width)
            text: row.entry.value
            color: OrvaneTheme.paleInk
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignRight
        }
        ColumnLayout {
            visible: row.entry.statuses.length > 0
            spacing: 3
            Repeater {
                model: row.entry.statuses
                StatusLabel {
                    required property var modelData
                    Layout.alignment: Qt.AlignRight
                    Layout.maximumWidth: 0.5 * row.width
                    text: modelData.text
                    color: modelData.color
                }
            }
        }
        Loader {
            visible: sourceComponent
            enabled: row.entry.enabled
            Layout.fillWidth: row.isWide
            Layout.maximumWidth: row.isWide ? Infinity : 0.6 * row.width
            sourceComponent: ({ toggle, choice, slider, field, progress })[row.control.kind] ?? null
        }
        OrvaneIcon {
            visible: row.folds
            name: "chevron.right"
            size: 11
            color: OrvaneTheme.paleInk
            rotation: row.control.open ? 90 : 0
            Behavior on rotation { Quick {} }
        }
        Repeater {
            // By their number, so that a button that changes when it is pressed keeps the focus.
            model: row.entry.buttons.length
            Loader {
                id: button
                required property int index
                readonly property var modelData: row.entry.buttons[index] ?? { text: "", icon: "", prominent: false, destructive: false, enabled: false }
                sourceComponent: modelData.icon ? iconButton : wordButton

                // A double click presses only once, because another row may lie under the pointer by its second click.
                Component {
                    id: wordButton
                    OrvaneGlassButton {
                        title: button.modelData.text
                        prominent: button.modelData.prominent
                        destructive: button.modelData.destructive
                        Accessible.description: row.entry.title
                        enabled: button.modelData.enabled
                        onClicked: row.pressed(button.index)
                        onDoubleClicked: {}
                    }
                }
                Component {
                    id: iconButton
                    IconButton {
                        label: button.modelData.text
                        Accessible.description: row.entry.title
                        icon.name: button.modelData.icon
                        size: 13
                        // Only a pin can be on or off.
                        isOn: button.modelData.icon.startsWith("pin") ? button.modelData.icon === "pin.fill" : undefined
                        color: isOn ? OrvanePalette.amber : OrvaneTheme.paleInk
                        onClicked: row.pressed(button.index)
                        onDoubleClicked: {}
                    }
                }
            }
        }
        // In a row without text, the buttons stand on the left.
        Item {
            visible: !row.hasWords && !row.isWide
            Layout.fillWidth: true
        }
    }

    PressArea {
        visible: row.folds
        anchors.fill: parent
        isOption: true
        isRow: true
        label: row.entry.title
        Accessible.ignored: !row.folds
        isOn: row.control.open ?? false
        background: Rectangle { radius: 12; color: "transparent" }
        onClicked: row.changed(!row.control.open)
    }

    Component {
        id: toggle
        OrvaneSwitch {
            label: row.entry.title
            Accessible.description: row.entry.detail
            checked: row.control.on
            // The pane decides whether the switch changes. Its answer comes a little later, perhaps after another click.
            onToggled: {
                row.changed(checked)
                Qt.callLater(follow)
            }
            function follow() { checked = Qt.binding(() => row.control.on) }
        }
    }
    Component {
        id: choice
        OrvanePicker {
            label: row.entry.title
            model: row.control.texts
            currentIndex: row.control.chosen
            onActivated: index => {
                row.changed(index)
                currentIndex = Qt.binding(() => row.control.chosen)
            }
        }
    }
    Component {
        id: slider
        RowLayout {
            spacing: 8
            PlainText { text: row.control.fromText; font: OrvaneTheme.body(11.5); color: OrvaneTheme.paleInk }
            OrvaneSlider {
                label: row.entry.title
                from: row.control.from
                to: row.control.to
                stepSize: row.control.step
                value: row.control.value
                onMoved: row.changed(value)
            }
            PlainText { text: row.control.toText; font: OrvaneTheme.body(11.5); color: OrvaneTheme.paleInk }
        }
    }
    Component {
        id: field
        OrvaneField {
            readonly property string kept: row.control.text
            label: row.entry.title || placeholderText
            placeholderText: row.control.placeholder
            // The person's typing is stored at once, so a difference comes from elsewhere.
            onKeptChanged: if (text !== kept) text = kept
            onTextEdited: row.changed(text)
        }
    }
    Component {
        id: progress
        Rectangle {
            implicitHeight: 6
            radius: 3
            color: OrvaneTheme.faded(OrvaneTheme.ink, 0.14)
            Accessible.role: Accessible.ProgressBar
            Accessible.name: Math.floor(100 * row.control.fraction) + " %"

            Rectangle {
                width: Math.max(Math.min(row.control.fraction, 1) * parent.width, 6)
                height: 6
                radius: 3
                color: OrvanePalette.indigo
            }
        }
    }
}
