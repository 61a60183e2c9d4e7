// Asks which file the person means, and shows the first page of the selected one.
import QtQuick
import QtQuick.Layouts
import Orvane

ChooserPanel {
    id: panel

    readonly property var picked: chooser.candidates[chooser.selected]

    contentWidth: 596
    title: Texts.chooseFileTitle
    icon: "paperclip"
    hint: Texts.chooseFileHint
    answer: Texts.chooseFileAttach
    answerIcon: "paperclip"
    row: RowLayout {
        readonly property var file: parent?.candidate ?? { path: "", start: "", rest: "", detail: "" }
        spacing: 11

        FileFace {
            implicitWidth: 34
            implicitHeight: 44
            icon: file.icon
            image: panel.chooser.pictures[file.path]
        }
        ColumnLayout {
            Layout.fillWidth: true
            spacing: 2
            // The common start is pale, so that the differences stand out.
            Row {
                Layout.fillWidth: true
                InkText { id: start; text: file.start; pale: true }
                InkText { width: Math.min(implicitWidth, parent.width - start.width); text: file.rest; font: OrvaneTheme.title(13); elide: Text.ElideMiddle }
            }
            InkText { Layout.fillWidth: true; text: file.detail; font: OrvaneTheme.body(11); pale: true; elide: Text.ElideMiddle }
        }
    }
    aside: ContentWell {
        implicitWidth: 184
        implicitHeight: page.implicitHeight + 20

        ColumnLayout {
            id: page
            y: 10
            width: parent.width
            spacing: 8

            FileFace {
                visible: panel.picked !== undefined
                Layout.alignment: Qt.AlignHCenter
                implicitWidth: 168
                implicitHeight: 218
                icon: panel.picked?.icon
                image: panel.chooser.pictures[panel.picked?.path]
            }
            Item {
                visible: panel.picked === undefined
                Layout.alignment: Qt.AlignHCenter
                implicitWidth: 168
                implicitHeight: 218
                Rectangle {
                    anchors.fill: parent
                    radius: 6
                    color: "transparent"
                    border { width: 1; color: OrvaneTheme.faded(OrvaneTheme.ink, 0.2) }
                }
                OrvaneIcon {
                    anchors.centerIn: parent
                    name: "doc.text.magnifyingglass"
                    size: 28
                    color: OrvaneTheme.faded(OrvaneTheme.ink, 0.3)
                }
            }
            // Reserves room for two lines of the name and for the date, because nothing may move between two clicks.
            FontMetrics { id: name; font: OrvaneTheme.caption(11) }
            InkText {
                Layout.fillWidth: true
                Layout.leftMargin: 10
                Layout.rightMargin: 10
                Layout.preferredHeight: Math.ceil(2 * name.lineSpacing)
                text: panel.picked?.name ?? Texts.chooseFilePick
                pale: panel.picked === undefined
                font: name.font
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
                maximumLineCount: 2
            }
            InkText {
                Layout.alignment: Qt.AlignHCenter
                text: panel.picked?.changed ?? " "
                Accessible.ignored: panel.picked === undefined
                font: OrvaneTheme.body(10)
                pale: true
            }
        }
    }
}
