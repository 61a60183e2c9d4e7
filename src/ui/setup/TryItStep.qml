// Tests whether Orvane hears its name and sees a thumb, and shows the other gestures.
import QtQuick
import Orvane

SetupPage {
    id: page

    // A TryOut.
    required property var tryOut
    readonly property int voice: tryOut.voice
    readonly property int thumb: tryOut.thumb

    spacing: 12

    StepHeader {
        width: parent.width
        title: Texts.suTryTitle
        subtitle: Texts.suTrySubtitle
        bottomPadding: 6
    }

    TryCard {
        width: parent.width
        glyph: OrvaneGlyph.Voice
        tone: OrvanePalette.coral
        title: Texts.suTryVoice

        PlainText {
            visible: text
            text: page.voice === TryOut.NoMicrophone ? Texts.suTryVoiceNeedsMic
                : page.voice === TryOut.NoModel ? Texts.suTryVoiceNeedsModel
                : page.voice === TryOut.ModelOnItsWay ? Texts.stDownloadingSpeech + " " + Math.floor(100 * page.tryOut.progress) + "%" : ""
            font: OrvaneTheme.body(12)
            color: OrvaneTheme.paleInk
        }
        StatusLabel {
            visible: page.voice === TryOut.Heard
            text: Texts.suTryVoiceHeard
            color: OrvanePalette.emerald
        }
        LevelMeter {
            visible: page.voice === TryOut.Waiting
            level: page.tryOut.level
        }
        ThinkingRing { visible: page.voice === TryOut.Starting }
    }

    TryCard {
        readonly property bool isTesting: page.thumb === TryOut.Searching || page.thumb === TryOut.Holding

        id: thumbs
        width: parent.width
        glyph: OrvaneGlyph.ThumbsUp
        tone: OrvanePalette.emerald
        title: Texts.suTryThumbs
        tip: Texts.suTryThumbsTip

        ThinkingRing { visible: thumbs.isTesting }
        PlainText {
            visible: text
            text: page.thumb === TryOut.NoCamera ? Texts.suTryThumbsNeedsCamera
                : page.thumb === TryOut.Searching ? Texts.suTryThumbsSearching
                : page.thumb === TryOut.Holding ? Texts.suTryThumbsHold : ""
            font: OrvaneTheme.body(12)
            color: page.thumb === TryOut.Holding ? OrvaneTheme.readable(OrvanePalette.emerald) : OrvaneTheme.paleInk
        }
        StatusLabel {
            visible: page.thumb === TryOut.Seen
            text: Texts.suTryThumbsSeen
            color: OrvanePalette.emerald
        }
        OrvaneGlassButton {
            visible: thumbs.isTesting
            title: Texts.suTryThumbsStop
            onClicked: page.tryOut.stopCameraTest()
        }
        OrvaneGlassButton {
            visible: page.thumb === TryOut.Untried
            title: Texts.suTryThumbsStart
            prominent: true
            onClicked: page.tryOut.startCameraTest()
        }
    }

    OrvaneGlassCard {
        width: parent.width
        height: gestures.height + 28
        radius: 16

        Column {
            id: gestures
            anchors { left: parent.left; right: parent.right; top: parent.top; margins: 14 }
            spacing: 8

            PlainText {
                text: Texts.suTryGesturesTitle
                font: OrvaneTheme.title(13)
                color: OrvaneTheme.ink
            }
            Grid {
                columns: 2
                rowSpacing: 6
                columnSpacing: 12

                Repeater {
                    model: [
                        { icon: "hand.raised.fill", text: Texts.suGestureMove },
                        { icon: "hand.point.up.fill", text: Texts.suGestureClick },
                        { icon: "hand.draw.fill", text: Texts.suGestureDrag },
                        { icon: "rectangle.dashed", text: Texts.suGestureRegion },
                        { icon: "hand.thumbsup.fill", text: Texts.suGestureConfirm },
                    ]
                    IconLine {
                        required property var modelData
                        width: (gestures.width - 12) / 2
                        icon: modelData.icon
                        text: modelData.text
                        font: OrvaneTheme.body(12)
                    }
                }
            }
            PlainText {
                width: parent.width
                text: Texts.suTryGesturesNote
                font: OrvaneTheme.body(11.5)
                color: OrvaneTheme.paleInk
                wrapMode: Text.Wrap
            }
        }
    }
}
