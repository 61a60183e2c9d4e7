// Everything that is about to be sent, and the two answers. Long content scrolls, so that the panel fits on the screen.
import QtQuick
import QtQuick.Layouts
import Orvane

FloatingPanel {
    id: panel

    required property SendPreviewModel model
    readonly property var shown: model.preview
    readonly property color warning: OrvaneTheme.readable("#ff9f0a")

    // In reading order.
    readonly property var areas: [recipients, body, attached]
    readonly property bool wasRead: areas.every(area => area.reading.done)
    onWasReadChanged: if (wasRead) model.noteRead()
    function readOn() { areas.find(area => !area.reading.done)?.reading.readOn() }

    component Caption: InkText {
        required property string words
        text: words.toUpperCase()
        pale: true
        font: OrvaneTheme.title(11)
        Accessible.name: words
    }
    component Rule: Rectangle {
        Layout.fillWidth: true
        implicitHeight: 1
        color: OrvaneTheme.faded(OrvaneTheme.ink, 0.1)
    }

    Shortcut { sequences: [StandardKey.Cancel]; onActivated: panel.model.cancel() }

    ColumnLayout {
        id: column

        // The height of everything except the message's own words and the picture.
        readonly property real rest: header.height + footer.height + notes.height + letter.frame + 4 * spacing
        readonly property real pictureHeight: picture.visible ? picture.height + spacing : 0

        width: 556
        spacing: 16

        QuestionHeader {
            id: header
            Layout.fillWidth: true
            title: panel.shown.title
            subtitle: panel.shown.subtitle
            question: panel.model
            sign: AppBadge { icon: panel.shown.appIcon; accent: panel.shown.accent; symbol: panel.shown.symbol }
        }
        ColumnLayout {
            id: notes
            Layout.fillWidth: true
            visible: panel.shown.notes.length > 0 || dark.visible
            spacing: 8

            Repeater {
                model: panel.shown.notes
                Note {
                    required property var modelData
                    Layout.fillWidth: true
                    icon: modelData.icon
                    text: modelData.text
                    font: modelData.warns ? OrvaneTheme.title(13) : OrvaneTheme.caption(13)
                    color: modelData.warns ? panel.warning : OrvaneTheme.paleInk
                }
            }
            Note {
                id: dark
                Layout.fillWidth: true
                visible: panel.model.cameraUsable && panel.model.cameraDark
                icon: "video.slash.fill"
                text: Texts.previewCameraDark
                font: OrvaneTheme.title(12)
                color: panel.warning
            }
        }
        ContentWell {
            visible: panel.shown.isCall
            Layout.fillWidth: true
            implicitHeight: call.implicitHeight + 36

            RowLayout {
                id: call
                x: 18
                y: 18
                width: parent.width - 36
                spacing: 16

                Monogram { initials: panel.shown.initials; size: 56 }
                ColumnLayout {
                    Layout.fillWidth: true
                    spacing: 3
                    InkTextToCopy {
                        Layout.fillWidth: true
                        text: panel.shown.recipients || "—"
                        font: OrvaneTheme.title(22)
                    }
                    Note {
                        visible: panel.shown.app
                        Layout.fillWidth: true
                        icon: "phone.fill"
                        text: panel.shown.app
                        font: OrvaneTheme.caption(13)
                        color: OrvaneTheme.readable(panel.shown.accent)
                    }
                }
            }
        }
        ContentWell {
            id: letter

            readonly property real frame: people.height + 25 + 32
                + (files.visible ? files.height + 25 : 0)

            visible: !panel.shown.isCall
            Layout.fillWidth: true
            implicitHeight: parts.implicitHeight

            ColumnLayout {
                id: parts
                width: parent.width
                spacing: 0

                RowLayout {
                    id: people
                    Layout.fillWidth: true
                    Layout.margins: 12
                    Layout.leftMargin: 16
                    Layout.rightMargin: 4
                    spacing: 12

                    Monogram { Layout.alignment: Qt.AlignTop; initials: panel.shown.initials; size: 34 }
                    ColumnLayout {
                        Layout.fillWidth: true
                        spacing: 1
                        Caption { words: panel.shown.to ?? "" }
                        ReadingArea {
                            id: recipients
                            label: Texts.previewTo
                            Layout.fillWidth: true
                            mostHeight: 112
                            // Keeps each address on one line, because a divided address looks like two.
                            Flow {
                                id: everybody
                                readonly property var names: (panel.shown.recipients || "—").split(", ")
                                width: parent.width
                                spacing: 5
                                Repeater {
                                    model: everybody.names
                                    InkTextToCopy {
                                        required property int index
                                        required property string modelData
                                        width: Math.min(implicitWidth, everybody.width)
                                        text: modelData + (index < everybody.names.length - 1 ? "," : "")
                                        font: OrvaneTheme.title(everybody.names.length > 3 ? 14 : 17)
                                    }
                                }
                            }
                        }
                    }
                }
                Rule { Layout.leftMargin: 62 }
                ReadingArea {
                    id: body
                    label: panel.shown.title
                    Layout.fillWidth: true
                    Layout.margins: 16
                    Layout.rightMargin: 4
                    mostHeight: Math.min(subject.text.length + words.text.length > 900 ? 300 : 10000, panel.room - column.rest - column.pictureHeight)
                    spacing: 8
                    InkTextToCopy {
                        id: subject
                        visible: panel.shown.hasSubject
                        width: parent.width
                        text: panel.shown.subject || "(" + Texts.previewSubject + " —)"
                        font: OrvaneTheme.title(16)
                        color: panel.shown.subject ? OrvaneTheme.ink : OrvaneTheme.paleInk
                    }
                    InkTextToCopy {
                        id: words
                        width: parent.width
                        text: panel.shown.body || " "
                    }
                }
                Rule { visible: files.visible; Layout.leftMargin: 16 }
                ColumnLayout {
                    id: files
                    visible: panel.shown.attachments.length > 0
                    Layout.fillWidth: true
                    Layout.margins: 12
                    Layout.leftMargin: 16
                    Layout.rightMargin: 4
                    spacing: 8

                    Row {
                        spacing: 5
                        OrvaneIcon { anchors.verticalCenter: parent.verticalCenter; name: "paperclip"; size: 11; color: OrvaneTheme.paleInk }
                        Caption { words: Texts.previewAttachments }
                    }
                    ReadingArea {
                        id: attached
                        label: Texts.previewAttachments
                        Layout.fillWidth: true
                        mostHeight: 142
                        spacing: 8
                        Repeater {
                            model: panel.shown.attachments
                            AttachmentRow { width: parent.width }
                        }
                    }
                }
            }
        }
        ColumnLayout {
            id: picture
            // On a small screen, the words are more important than the picture.
            visible: !image.empty && panel.room - column.rest - Math.min(words.height, 160) > 190
            Layout.fillWidth: true
            spacing: 6

            Note { icon: "macwindow"; text: Texts.uiOnScreenNow; font: OrvaneTheme.title(11) }
            Picture {
                id: image
                Layout.fillWidth: true
                implicitHeight: 150
                image: panel.model.picture
                radius: 12
            }
        }
        RowLayout {
            id: footer
            Layout.fillWidth: true
            spacing: 10

            PreviewThumbsHint {
                visible: panel.model.cameraUsable
                Layout.fillWidth: true
                Layout.maximumWidth: implicitWidth
                text: panel.shown.isCall ? Texts.previewThumbsCall : Texts.previewThumbs
                accent: panel.shown.accent
            }
            Note {
                visible: !panel.model.cameraUsable
                Layout.fillWidth: true
                icon: "video.slash.fill"
                text: Texts.previewCameraOff
            }
            Item { visible: panel.model.cameraUsable; Layout.fillWidth: true }
            PreviewButton {
                title: panel.shown.isCall ? Texts.previewCancelCall : Texts.previewCancel
                onClicked: panel.model.cancel()
            }
            HoldConfirmButton {
                visible: panel.model.cameraUsable
                preview: panel.model
                onClicked: if (!panel.model.ready) panel.readOn()
                isCall: panel.shown.isCall
                symbol: panel.shown.isCall ? "phone.fill" : "paperplane.fill"
                accent: panel.shown.accent
            }
            FingerprintButton {
                visible: panel.model.cameraUsable && panel.model.knowsFinger
                Layout.leftMargin: -4
                preview: panel.model
                accent: panel.shown.accent
            }
            PreviewButton {
                readonly property string order: panel.shown.isCall ? Texts.previewFallbackCall : Texts.previewFallback
                visible: !panel.model.cameraUsable
                title: panel.model.ready ? order : Texts.previewReadFirst
                titles: [Texts.previewReadFirst, order]
                icon.name: panel.shown.isCall ? "phone.fill" : "paperplane.fill"
                accent: panel.shown.accent
                progress: panel.model.readiness
                enabled: panel.model.readiness >= 1
                onClicked: if (panel.model.ready) panel.model.confirm(); else panel.readOn()
            }
        }
    }
    FirstMoments { id: fresh; parent: panel }
    Connections {
        target: panel.model
        function onChanged() {
            fresh.begin()
            for (const area of panel.areas) {
                area.toTop()
                area.reading.again()
            }
        }
    }

    WaitingEdge {
        parent: panel
        visible: panel.model.cameraUsable
        anchors { fill: parent; margins: panel.margin }
        accent: panel.shown.accent
        corner: panel.corner
    }
}
