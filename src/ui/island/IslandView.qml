// The whole island: it hangs from the top of its window, changes its size with its content, and glows while Orvane works.
import QtQuick
import Orvane

Item {
    id: view

    required property IslandModel island
    property Component chatCard
    // If the desktop blurs what lies behind the island, the island can be more transparent.
    property bool blursBehind

    readonly property size size: island.size
    readonly property bool shown: size.width > 0 || size.height > 0
    // Something is visible, even if it is just fading out.
    readonly property bool present: shown || body.visible || feedback.active
    // The place of the short message below the island.
    readonly property rect badge: feedback.active ? Qt.rect(feedback.x, feedback.y, feedback.width, feedback.height) : Qt.rect(0, 0, 0, 0)
    readonly property bool expanded: size.height > island.topInset + 4

    Item {
        id: body

        // Centred on whole pixels: between two pixels, the edge and the letters would be blurred.
        x: Math.round((parent.width - width) / 2 * Screen.devicePixelRatio) / Screen.devicePixelRatio
        width: Math.max(view.size.width, 1)
        height: Math.max(view.size.height, 1)
        opacity: view.shown ? 1 : 0
        visible: opacity > 0

        Behavior on width { enabled: !OrvaneTheme.reduceMotion; Spring {} }
        Behavior on height { enabled: !OrvaneTheme.reduceMotion; Spring {} }
        Behavior on opacity { Quick {} }

        HoverHandler { onHoveredChanged: view.island.setHovering(hovered) }

        SoftShadow {
            anchors { fill: shape; topMargin: shape.hasNotch ? 10 : 6; bottomMargin: -anchors.topMargin }
            radius: shape.radius
            blur: shape.hasNotch ? 24 : 18
            color: Qt.rgba(0, 0, 0, shape.hasNotch ? 0.55 : 0.35)
            opacity: view.expanded ? 1 : 0
            Behavior on opacity { Quick {} }
        }
        IslandShape {
            id: shape
            anchors.fill: parent
            hasNotch: view.island.hasNotch
            cover: view.blursBehind ? 0.84 : 1
            expanded: view.expanded
            radius: !hasNotch ? 20 : expanded ? 22 : view.island.notchSize.height / 2
            rim: view.island.moodColors.length && !hasNotch ? 1.25 : 0.75
            rimColor: view.island.moodColors.length && !hasNotch
                ? OrvaneTheme.faded(view.island.moodColors[0], 0.65) : OrvaneTheme.innerHighlight
            Behavior on rimColor { ColorAnimation { duration: 180 } }
        }
        Loader {
            active: view.island.hasNotch
            anchors.fill: parent
            sourceComponent: IslandGlow {
                colors: view.island.moodColors
                period: view.island.moodPeriod
                corner: shape.radius
                notchFraction: view.island.notchSize.height / Math.max(body.height, 1)
                visible: opacity > 0 && notchFraction <= 0.8
            }
        }
        Loader {
            active: view.island.hasNotch && view.size.height < view.island.notchSize.height + 20
            anchors { bottom: parent.bottom; bottomMargin: -3; left: parent.left; right: parent.right }
            anchors.leftMargin: view.island.notchSize.height / 2 + 6
            anchors.rightMargin: anchors.leftMargin
            sourceComponent: MoodLine {
                colors: view.island.moodColors
                period: view.island.moodPeriod
            }
        }
        Item {
            anchors.fill: parent
            clip: true

            IslandContent {
                // Laid out at the final size, so that lines do not break anew while the island grows.
                anchors.horizontalCenter: parent.horizontalCenter
                y: view.island.topInset
                width: view.size.width
                height: view.size.height - y
                seenHeight: body.height - y
                island: view.island
                chat: view.chatCard
            }
        }
    }

    Loader {
        id: feedback
        // Keeps the text while the badge fades out.
        property string text
        readonly property string words: view.island.feedback
        onWordsChanged: if (words) text = words

        anchors.horizontalCenter: parent.horizontalCenter
        y: (view.shown ? body.height : 0) + 8 - (OrvaneTheme.reduceMotion ? 0 : 12 * (1 - opacity))
        active: opacity > 0
        opacity: words ? 1 : 0
        Behavior on opacity { Quick {} }
        sourceComponent: FeedbackBadge { text: feedback.text }
    }
}
