// Where a link leads, whatever its words say: a page that the model has read may have had a hand in them.
import QtQuick
import Orvane

Tip {
    required property string link
    // The pointer, in the text that holds the link.
    required property point at

    text: link
    shown: true
    delay: 250
    width: parent ? Math.min(implicitWidth, parent.width) : 0
    x: 0
    y: Math.round(at.y) - height - 14
}
