// The two languages, on every page of the setup.
import QtQuick
import Orvane

OrvaneGlassCard {
    id: languages

    // A SetupModel.
    required property var setup

    implicitWidth: row.width + 6
    implicitHeight: row.height + 6
    radius: height / 2

    Row {
        id: row
        anchors.centerIn: parent
        spacing: 3
        Repeater {
            model: ["en", "vi"]
            PressArea {
                id: choice
                required property string modelData
                readonly property bool chosen: modelData === languages.setup.language

                isOption: true
                label: Texts.axSwitchLanguage + ": " + modelData.toUpperCase()
                leftPadding: 9
                rightPadding: 9
                topPadding: 3
                bottomPadding: 4
                Accessible.role: Accessible.RadioButton
                isOn: chosen
                onClicked: languages.setup.language = modelData
                contentItem: PlainText {
                    text: choice.modelData.toUpperCase()
                    font: choice.chosen ? OrvaneTheme.title(11) : OrvaneTheme.caption(11)
                    color: choice.chosen ? OrvaneTheme.ink : OrvaneTheme.paleInk
                    Accessible.ignored: true
                }
                background: Rectangle {
                    radius: height / 2
                    color: choice.chosen ? OrvaneTheme.faded(OrvanePalette.gold, 0.28) : OrvaneTheme.faded(OrvaneTheme.ink, 0.08 * choice.lit)
                }
            }
        }
    }
}
