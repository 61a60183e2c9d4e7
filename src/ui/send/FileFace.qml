// A picture of a file's first page, else the desktop's icon for it, else a plain sheet.
import QtQuick
import Orvane

Item {
    id: face

    property alias image: picture.image
    property alias icon: picture.icon

    Accessible.ignored: true

    Picture { id: picture; anchors.fill: parent; radius: 3 }
    OrvaneIcon {
        anchors.centerIn: parent
        visible: picture.empty
        name: "doc.text"
        size: Math.min(face.width, face.height) * 0.72
        weight: Font.Normal
        color: OrvaneTheme.paleInk
    }
}
