// Shows where a link really leads. A page that the model has read may have influenced the link's words.
import QtQuick
import Orvane

Tip {
    required property string link
    // The position of the pointer in the text that holds the link.
    required property point at

    text: link
    shown: true
    delay: 250
    width: parent ? Math.min(implicitWidth, parent.width) : 0
    x: 0
    y: Math.round(at.y) - height - 14
}
