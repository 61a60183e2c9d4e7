// The title of a panel's question, with a sign on the left and the remaining time on the right.
import QtQuick
import QtQuick.Layouts
import Orvane

RowLayout {
    id: header

    required property string title
    required property string subtitle
    required property var question
    property alias sign: sign.sourceComponent
    property int mostLines: 1

    spacing: 14

    Loader { id: sign }
    ColumnLayout {
        Layout.fillWidth: true
        spacing: 2

        InkText {
            Layout.fillWidth: true
            text: header.title
            font: OrvaneTheme.title(22, -0.3)
            Accessible.role: Accessible.Heading
        }
        InkText {
            Layout.fillWidth: true
            visible: text
            text: header.subtitle
            pale: true
            wrapMode: header.mostLines > 1 ? Text.Wrap : Text.NoWrap
            maximumLineCount: header.mostLines
            elide: header.mostLines > 1 ? Text.ElideRight : Text.ElideMiddle
        }
    }
    CountdownRing { question: header.question }
}
