// Introduces Orvane and its promises.
import QtQuick
import QtQuick.Layouts
import Orvane

SetupPage {
    id: page

    // An OrbModel; null as long as there is nothing to show.
    required property var orb

    SentientEntityView {
        anchors.horizontalCenter: parent.horizontalCenter
        width: 136
        height: 136
        orb: page.orb
        Accessible.ignored: true
    }
    StepHeader {
        width: parent.width
        title: Texts.suWelcomeTitle
        subtitle: Texts.suWelcomeSubtitle
        topPadding: 12
    }
    OrvaneGlassCard {
        width: parent.width
        height: promises.height + 36
        radius: 18

        Column {
            id: promises
            anchors { left: parent.left; right: parent.right; top: parent.top; margins: 18 }
            spacing: 14

            Repeater {
                model: [
                    { glyph: OrvaneGlyph.Privacy, tint: OrvanePalette.cyan, title: Texts.suPromiseLocalTitle, text: Texts.suPromiseLocal },
                    { glyph: OrvaneGlyph.ThumbsUp, tint: OrvanePalette.emerald, title: Texts.suPromiseAskTitle, text: Texts.suPromiseAsk },
                    { glyph: OrvaneGlyph.Stop, tint: OrvanePalette.coral, title: Texts.suPromiseStopTitle, text: Texts.suPromiseStop },
                ]
                RowLayout {
                    id: promise
                    required property var modelData
                    width: promises.width
                    spacing: 12

                    OrvaneIconBadge {
                        Layout.alignment: Qt.AlignTop
                        glyph: promise.modelData.glyph
                        tint: promise.modelData.tint
                        size: 32
                    }
                    ColumnLayout {
                        spacing: 2
                        PlainText {
                            text: promise.modelData.title
                            font: OrvaneTheme.title(14)
                            color: OrvaneTheme.ink
                        }
                        PlainText {
                            Layout.fillWidth: true
                            text: promise.modelData.text
                            color: OrvaneTheme.paleInk
                            wrapMode: Text.Wrap
                        }
                    }
                }
            }
        }
    }
}
