// Asks which person was meant.
import QtQuick
import QtQuick.Layouts
import Orvane

ChooserPanel {
    id: panel

    contentWidth: 436
    title: Texts.choosePersonTitle
    icon: "person.2.fill"
    summaryLines: 2
    hint: Texts.choosePersonHint
    answer: Texts.choosePersonPick
    answerIcon: "person.fill.checkmark"
    row: RowLayout {
        readonly property var person: parent?.candidate ?? { name: "", initials: "", detail: "" }
        spacing: 12

        Monogram { initials: person.initials; size: 34 }
        InkText {
            Layout.fillWidth: true
            Layout.preferredWidth: Math.ceil(implicitWidth)
            Layout.maximumWidth: Math.ceil(implicitWidth)
            text: person.name
            font: OrvaneTheme.title(15)
            elide: Text.ElideMiddle
        }
        Rectangle {
            visible: person.detail
            implicitWidth: open.implicitWidth + 14
            implicitHeight: open.implicitHeight + 4
            radius: height / 2
            color: OrvaneTheme.faded(panel.accent, 0.14)
            InkText { id: open; x: 7; y: 2; text: person.detail; font: OrvaneTheme.title(11); color: OrvaneTheme.readable(panel.accent) }
        }
        Item { Layout.fillWidth: true; Layout.preferredWidth: 0 }
    }
}
