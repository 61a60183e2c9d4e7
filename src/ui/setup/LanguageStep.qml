// The page on which the person chooses the language.
import QtQuick
import QtQuick.Layouts
import Orvane

SetupPage {
    id: page

    // A SetupModel.
    required property var setup

    spacing: 12

    StepHeader {
        width: parent.width
        title: Texts.suLanguageTitle
        subtitle: Texts.suLanguageSubtitle
    }
    Repeater {
        // Without texts of the current language, so that the row that changes it keeps the focus.
        model: [
            { code: "en", name: "English", detail: "stLanguageEnglishDesc" },
            { code: "vi", name: "Tiếng Việt", detail: "stLanguageVietnameseDesc" },
        ]
        PressArea {
            id: choice
            required property var modelData
            readonly property bool chosen: modelData.code === page.setup.language

            width: parent.width
            height: 76
            isOption: true
            label: modelData.name
            Accessible.role: Accessible.RadioButton
            isOn: chosen
            onClicked: page.setup.language = modelData.code

            background: OrvaneGlassCard {
                radius: 16
                highlighted: choice.chosen
                Rectangle {
                    anchors.fill: parent
                    radius: 16
                    color: OrvaneTheme.faded(OrvaneTheme.ink, 0.05 * choice.lit)
                }
            }
            contentItem: RowLayout {
                spacing: 14
                OrvaneIconBadge {
                    Layout.leftMargin: 16
                    glyph: OrvaneGlyph.Language
                    tint: choice.chosen ? OrvanePalette.gold : OrvanePalette.cyan
                    size: 40
                }
                ColumnLayout {
                    spacing: 3
                    PlainText {
                        text: choice.modelData.name
                        font: OrvaneTheme.title(15)
                        color: OrvaneTheme.ink
                        Accessible.ignored: true
                    }
                    PlainText {
                        Layout.fillWidth: true
                        text: Texts[choice.modelData.detail]
                        color: OrvaneTheme.paleInk
                    }
                }
                OrvaneIcon {
                    Layout.rightMargin: 18
                    name: choice.chosen ? "checkmark.circle.fill" : "circle"
                    size: 20
                    color: choice.chosen ? OrvanePalette.gold : OrvaneTheme.faded(OrvaneTheme.ink, 0.3)
                }
            }
        }
    }
}
