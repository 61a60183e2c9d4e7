// The common part of both choosers: the question, its candidates, and the answers. A click selects, a double click chooses.
import QtQuick
import QtQuick.Layouts
import Orvane

FloatingPanel {
    id: panel

    required property ChooserModel chooser
    required property string title
    required property string icon
    required property string hint
    required property string answer
    required property string answerIcon
    required property real contentWidth
    property int summaryLines: 1
    // Draws one of `candidates`, which it gets as `candidate`. Each has a "name" and a "detail".
    required property Component row
    // Shown beside the list.
    property alias aside: beside.sourceComponent

    readonly property color accent: "#007aff"

    Shortcut { sequences: [StandardKey.Cancel]; onActivated: panel.chooser.cancel() }

    ColumnLayout {
        width: panel.contentWidth
        spacing: 16

        QuestionHeader {
            id: header
            Layout.fillWidth: true
            title: panel.title
            subtitle: panel.chooser.summary
            mostLines: panel.summaryLines
            question: panel.chooser
            sign: AccentTile { accent: panel.accent; icon: panel.icon }
        }
        RowLayout {
            Layout.fillWidth: true
            spacing: 14

            ContentWell {
                Layout.fillWidth: true
                Layout.alignment: Qt.AlignTop
                implicitHeight: list.implicitHeight + 12

                ReadingArea {
                    id: list
                    label: panel.title
                    x: 6
                    y: 6
                    width: parent.width - 12
                    spacing: 4
                    barRoom: 0
                    mostHeight: panel.room - header.height - footer.height - 44
                    KeyboardInView { list: list }

                    Repeater {
                        id: candidates
                        model: panel.chooser.candidates
                        PressArea {
                            id: candidate

                            required property int index
                            required property var modelData
                            readonly property bool picked: panel.chooser.selected === index

                            label: modelData.name
                            isRow: true
                            width: parent.width
                            leftPadding: 10
                            rightPadding: 10
                            topPadding: 8
                            bottomPadding: 8
                            // Two candidates may have the same name.
                            Accessible.description: modelData.detail
                            Accessible.selectable: true
                            Accessible.selected: picked
                            Keys.onUpPressed: candidates.itemAt(index - 1)?.forceActiveFocus(Qt.BacktabFocusReason)
                            Keys.onDownPressed: candidates.itemAt(index + 1)?.forceActiveFocus(Qt.TabFocusReason)
                            onClicked: panel.chooser.select(index)
                            // Chooses nothing if the first click hit another row.
                            onDoubleClicked: if (picked) panel.chooser.pick(index)

                            contentItem: RowLayout {
                                spacing: 12
                                Loader {
                                    readonly property var candidate: candidate.modelData
                                    Layout.fillWidth: true
                                    sourceComponent: panel.row
                                }
                                OrvaneIcon {
                                    name: candidate.picked ? "checkmark.circle.fill" : "circle"
                                    size: 16
                                    color: candidate.picked ? panel.accent : OrvaneTheme.faded(OrvaneTheme.paleInk, 0.6)
                                }
                            }
                            background: Rectangle {
                                radius: 12
                                color: OrvaneTheme.faded(panel.accent, candidate.picked ? OrvaneTheme.dark ? 0.22 : 0.12 : 0.06 * candidate.lit)
                                border { width: candidate.picked ? 1 : 0; color: OrvaneTheme.faded(panel.accent, 0.45) }
                                Behavior on color { ColorAnimation { duration: OrvaneTheme.reduceMotion ? 0 : 150 } }
                            }
                        }
                    }
                }
            }
            Loader { id: beside; visible: status === Loader.Ready; Layout.alignment: Qt.AlignTop }
        }
        RowLayout {
            id: footer
            Layout.fillWidth: true
            spacing: 10

            Note { Layout.fillWidth: true; icon: "hand.tap"; text: panel.hint }
            PreviewButton { title: Texts.chooseFileCancel; onClicked: panel.chooser.cancel() }
            PreviewButton {
                title: panel.answer
                icon.name: panel.answerIcon
                accent: panel.accent
                enabled: panel.chooser.selected >= 0
                onClicked: panel.chooser.pick()
            }
        }
    }
    FirstMoments { id: fresh; parent: panel }
    Connections { target: panel.chooser; function onChanged() { fresh.begin() } }

    WaitingEdge {
        parent: panel
        anchors { fill: parent; margins: panel.margin }
        accent: panel.accent
        corner: panel.corner
    }
}
