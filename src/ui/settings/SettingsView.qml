// The settings: the panes on the left, the one that was chosen on the right.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: view

    // A SettingsModel.
    required property var settings

    OrvaneGlassCanvasBackground {
        anchors.fill: parent
        dark: OrvaneTheme.dark
    }

    ColumnLayout {
        id: sidebar
        x: 12
        y: 12
        width: Math.min(Math.max(0.28 * view.width, 220), 290) - 12
        spacing: 2

        OrvaneGlassCard {
            Layout.fillWidth: true
            Layout.bottomMargin: 10
            implicitHeight: 52

            RowLayout {
                anchors { fill: parent; leftMargin: 11; rightMargin: 11 }
                spacing: 10
                OrvaneIconBadge {
                    glyph: OrvaneGlyph.Brand
                    tint: OrvanePalette.gold
                    size: 30
                }
                ColumnLayout {
                    spacing: 0
                    PlainText {
                        text: "Orvane"
                        font: OrvaneTheme.title(14)
                        color: OrvaneTheme.ink
                    }
                    PlainText {
                        text: view.settings.version
                        font: OrvaneTheme.mono(10.5)
                        color: OrvaneTheme.paleInk
                    }
                }
                Item { Layout.fillWidth: true }
            }
        }

        Repeater {
            id: panes
            model: view.settings.panes
            PressArea {
                id: pane
                required property var modelData
                required property int index
                readonly property bool chosen: index === view.settings.current

                Layout.fillWidth: true
                Layout.preferredHeight: 36
                label: modelData.title
                Accessible.role: Accessible.PageTab
                Accessible.selected: chosen
                Keys.onUpPressed: panes.itemAt(index - 1)?.forceActiveFocus(Qt.BacktabFocusReason)
                Keys.onDownPressed: panes.itemAt(index + 1)?.forceActiveFocus(Qt.TabFocusReason)
                onClicked: view.settings.select(index)

                contentItem: RowLayout {
                    spacing: 10
                    OrvaneIconBadge {
                        Layout.leftMargin: 9
                        glyph: pane.modelData.glyph
                        tint: pane.modelData.tint
                        size: 22
                    }
                    PlainText {
                        Layout.fillWidth: true
                        text: pane.modelData.title
                        font: pane.chosen ? OrvaneTheme.title(13) : OrvaneTheme.body(13)
                        color: OrvaneTheme.ink
                        Accessible.ignored: true
                    }
                }
                background: Rectangle {
                    radius: 9
                    color: OrvaneTheme.faded(OrvaneTheme.ink, pane.chosen ? 0.12 : 0.06 * pane.lit)
                }
            }
        }
    }
    Rectangle {
        id: line
        x: sidebar.x + sidebar.width + 12
        width: 1
        height: parent.height
        color: OrvaneTheme.faded(OrvaneTheme.ink, 0.1)
    }

    Item {
        anchors { left: line.right; right: parent.right; top: parent.top; bottom: parent.bottom }

        PlainText {
            id: title
            x: 38
            y: 18
            width: parent.width - 76
            text: view.settings.title
            font: OrvaneTheme.title(18)
            color: OrvaneTheme.ink
            Accessible.role: Accessible.Heading
        }
        PlainText {
            id: failure
            anchors { left: title.left; right: title.right; top: title.bottom; topMargin: 4 }
            height: text ? implicitHeight : 0
            text: view.settings.failure
            font: OrvaneTheme.body(12)
            color: OrvanePalette.coral
            wrapMode: Text.Wrap
        }
        FormView {
            id: form
            anchors { left: parent.left; right: parent.right; top: failure.bottom; bottom: parent.bottom }
            form: view.settings.form

            // Another pane begins at its top.
            readonly property int pane: view.settings.current
            onPaneChanged: contentY = 0
        }
        FormQuestion {
            anchors.fill: parent
            form: view.settings.form
        }
    }
}
