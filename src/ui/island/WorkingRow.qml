// What Orvane is doing, for how long, and a button to stop it. Also asks for the screen when Orvane needs it.
import QtQuick
import QtQuick.Layouts
import Orvane

Item {
    id: row

    required property IslandModel island
    required property var card

    readonly property bool asksForScreen: card.detail
    readonly property real inset: asksForScreen ? 20 : 16
    readonly property double started: Date.now()
    property int seconds: 0

    implicitHeight: asksForScreen ? content.implicitHeight + 21 : 0

    Timer {
        running: true
        repeat: true
        interval: 1000
        onTriggered: row.seconds = Math.round((Date.now() - row.started) / 1000)
    }
    TapHandler {
        enabled: !row.asksForScreen
        onTapped: if (row.island.openQuestion) row.island.goToQuestion(); else row.island.openChat()
    }

    ColumnLayout {
        id: content
        x: row.inset
        y: 7
        width: parent.width - 2 * row.inset
        spacing: 6

        RowLayout {
            spacing: 8

            Item {
                implicitWidth: 14
                implicitHeight: 24
                ThinkingRing {
                    anchors.centerIn: parent
                    visible: !row.card.waitsForPerson
                }
                OrvaneIcon {
                    id: thumb
                    anchors.centerIn: parent
                    visible: row.card.waitsForPerson
                    name: "hand.thumbsup.fill"
                    size: 11
                    weight: Font.Bold
                    color: OrvaneTheme.approval
                    opacity: pulse.opacity
                    Pulse { id: pulse; target: thumb }
                }
            }
            PlainText {
                // Takes only the width that it needs, so that the dots follow directly.
                Layout.fillWidth: true
                Layout.maximumWidth: Math.ceil(implicitWidth)
                text: row.card.text
                font: OrvaneTheme.body(12.5)
            }
            StepDots { steps: row.card.steps }
            Item { Layout.fillWidth: true; Layout.minimumWidth: 6; Layout.preferredWidth: 6 }
            OrvaneChip {
                visible: icon
                text: row.island.networkText
                icon: row.island.networkIcon
                color: row.island.networkColor
            }
            PlainText {
                text: row.seconds + "s"
                font: OrvaneTheme.mono(10.5)
                color: OrvaneTheme.textTertiary
            }
            IconButton {
                implicitWidth: 20
                implicitHeight: 20
                onGlass: true
                icon.name: "stop.fill"
                size: 8
                weight: Font.Bold
                label: Texts.stop
                onClicked: row.island.stop()
            }
        }
        RowLayout {
            visible: row.asksForScreen
            spacing: 6

            OrvaneIcon { name: "macwindow.on.rectangle"; size: 10; color: OrvaneTheme.approval }
            PlainText {
                Layout.fillWidth: true
                text: row.card.detail
                font: OrvaneTheme.caption(11)
                color: OrvaneTheme.textSecondary
            }
            SmallButton {
                label: Texts.focusDenyButton
                color: OrvaneTheme.textSecondary
                onClicked: row.island.decideFocus(false)
            }
            SmallButton {
                label: Texts.focusAllowButton
                tint: OrvaneTheme.approval
                onClicked: row.island.decideFocus(true)
            }
        }
    }
}
