// The last page: examples of requests, and the keys to know.
import QtQuick
import Orvane

SetupPage {
    id: page

    // Each has "keys" and "text".
    required property var shortcuts

    spacing: 10

    Item { width: 1; height: 2 }
    OrvaneIconBadge {
        anchors.horizontalCenter: parent.horizontalCenter
        glyph: OrvaneGlyph.Brand
        tint: OrvanePalette.gold
        size: 54
    }
    StepHeader {
        width: parent.width
        title: Texts.suDoneTitle
        subtitle: Texts.suDoneSubtitle
        topPadding: 4
        bottomPadding: 4
    }
    OrvaneGlassCard {
        width: parent.width
        height: examples.height + 32
        radius: 16

        Column {
            id: examples
            anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
            spacing: 8
            Repeater {
                model: [Texts.suExample1, Texts.suExample2, Texts.suExample3]
                IconLine {
                    required property string modelData
                    width: examples.width
                    icon: "quote.bubble"
                    text: modelData
                }
            }
        }
    }
    OrvaneGlassCard {
        width: parent.width
        height: keys.height + 32
        radius: 16
        tint: OrvanePalette.cyan

        Column {
            id: keys
            anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
            spacing: 8
            PlainText {
                text: Texts.suShortcuts
                font: OrvaneTheme.title(14)
                color: OrvaneTheme.ink
                Accessible.role: Accessible.Heading
            }
            Repeater {
                model: page.shortcuts
                Row {
                    id: shortcut
                    required property var modelData
                    spacing: 10
                    OrvaneGlassCard {
                        width: Math.ceil(name.implicitWidth) + 16
                        height: 24
                        radius: 6
                        PlainText {
                            id: name
                            anchors.centerIn: parent
                            text: shortcut.modelData.keys
                            font: OrvaneTheme.mono(11.5)
                            color: OrvaneTheme.ink
                        }
                    }
                    PlainText {
                        anchors.verticalCenter: parent.verticalCenter
                        text: shortcut.modelData.text
                        color: OrvaneTheme.paleInk
                    }
                }
            }
        }
    }
}
