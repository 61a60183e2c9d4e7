// The face of a button that fills up with its colour. Its words have another colour on the filled part.
import QtQuick
import Orvane

Item {
    id: face

    required property string title
    // All titles that the button may show. It is as wide as the longest of them.
    property var titles: [title]
    required property string icon
    required property color accent
    // The width of the filled part.
    required property real filled
    // The opacity of the part that is not filled.
    required property real strength
    // The colour of the words where it is not filled.
    required property color ink
    property real padding: 20

    implicitWidth: Math.ceil(OrvaneTheme.widest(titles, font) + (icon ? 18 : 0)) + 2 * padding
    implicitHeight: 36
    readonly property font font: OrvaneTheme.title(14)

    component Words: Row {
        id: words
        required property color color
        x: Math.round((face.width - width) / 2)
        y: Math.round((36 - height) / 2)
        spacing: 6

        OrvaneIcon {
            anchors.verticalCenter: parent.verticalCenter
            visible: face.icon
            name: face.icon
            size: 12
            color: words.color
        }
        Text {
            text: face.title
            textFormat: Text.PlainText
            font: face.font
            color: words.color
            Accessible.ignored: true
        }
    }

    Rectangle {
        anchors.fill: parent
        radius: height / 2
        color: OrvaneTheme.faded(face.accent, face.strength)
    }
    Words { id: empty; color: face.ink }
    Item {
        width: Math.min(face.filled, face.width)
        height: face.height
        clip: true
        // Also round at its right end, and so never narrower than it is high.
        Rectangle {
            width: Math.max(parent.width, parent.width > 0 ? face.height : 0)
            height: face.height
            radius: height / 2
            color: face.accent
        }
        Words { color: face.accent.r * 0.3 + face.accent.g * 0.59 + face.accent.b * 0.11 > 0.62 ? "black" : "white" }
    }
}
