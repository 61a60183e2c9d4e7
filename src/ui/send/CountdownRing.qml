// The seconds that are left to answer a question. The last ones are orange, then red.
import QtQuick
import Orvane

Arc {
    id: ring

    required property var question
    readonly property int seconds: question.secondsLeft

    implicitWidth: 38
    implicitHeight: 38
    fraction: question.fractionLeft
    color: seconds <= 10 ? "#ff453a" : seconds <= 30 ? "#ff9f0a" : OrvaneTheme.paleInk
    track: OrvaneTheme.faded(OrvaneTheme.ink, 0.1)
    Accessible.role: Accessible.StaticText
    Accessible.name: question.expiresIn
    Behavior on fraction {
        enabled: !OrvaneTheme.reduceMotion
        NumberAnimation { duration: 500 }
    }

    Text {
        anchors.centerIn: parent
        text: ring.seconds
        font: OrvaneTheme.title(12)
        color: ring.color
        Accessible.ignored: true
    }
    HoverHandler { id: pointer }
    Tip { text: ring.question.expiresIn; shown: pointer.hovered }
}
