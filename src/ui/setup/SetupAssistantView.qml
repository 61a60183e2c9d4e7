// The setup: the progress, the current page, and the buttons to go on and back.
import QtQuick
import QtQuick.Layouts
import Orvane

FocusScope {
    id: view

    // A SetupModel.
    required property var setup
    // The model of the orb on the screen, if there is one.
    property var orb: null
    // The height of the screen, set by the window.
    property real mostHeight: 720

    implicitWidth: 740
    // On a small screen the pages scroll.
    implicitHeight: Math.min(650, mostHeight - 40)
    focus: true
    Keys.onReturnPressed: setup.next()
    Keys.onEnterPressed: setup.next()
    Keys.onEscapePressed: setup.back()

    OrvaneGlassCanvasBackground {
        anchors.fill: parent
        dark: OrvaneTheme.dark
    }

    Item {
        id: top
        x: 26
        y: 22
        width: parent.width - 52
        height: 32

        Row {
            anchors.verticalCenter: parent.verticalCenter
            spacing: 8
            OrvaneIconBadge { glyph: OrvaneGlyph.Brand; tint: OrvanePalette.gold; size: 26 }
            PlainText {
                anchors.verticalCenter: parent.verticalCenter
                text: "Orvane"
                font: OrvaneTheme.title(14)
                color: OrvaneTheme.ink
            }
        }
        SetupProgress {
            anchors.centerIn: parent
            current: view.setup.step
        }
        LanguageSwitch {
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            setup: view.setup
        }
    }

    Item {
        id: pages
        anchors { top: top.bottom; topMargin: 6; bottom: bottom.top; left: parent.left; right: parent.right }
        clip: true

        Repeater {
            model: [language, welcome, permissions, you, model, tryIt, done]
            Loader {
                id: page
                required property Component modelData
                required property int index
                readonly property int away: Math.sign(index - view.setup.step)

                // The old page stays loaded while it fades out to its side.
                active: !away || opacity > 0
                enabled: !away
                opacity: away ? 0 : 1
                x: 24 * away
                width: pages.width
                height: pages.height
                sourceComponent: modelData
                // Puts the focus into the first field, so that the person can type at once.
                onLoaded: if (modelData === you) Qt.callLater(() => item.nextItemInFocusChain().forceActiveFocus())
                Behavior on opacity { Quick {} }
                Behavior on x { Quick {} }
            }
        }
    }
    Component { id: language; LanguageStep { setup: view.setup } }
    Component { id: welcome; WelcomeStep { orb: view.orb } }
    Component {
        id: permissions
        FormStep { title: Texts.suPermissionsTitle; subtitle: Texts.suPermissionsSubtitle; form: view.setup.permissions }
    }
    Component {
        id: you
        FormStep { title: Texts.suYouTitle; subtitle: Texts.suYouSubtitle; form: view.setup.you }
    }
    Component {
        id: model
        FormStep { title: Texts.suModelTitle; subtitle: Texts.suModelSubtitle; form: view.setup.model }
    }
    Component { id: tryIt; TryItStep { tryOut: view.setup.tryOut } }
    Component { id: done; DoneStep { shortcuts: view.setup.shortcuts } }

    Rectangle {
        id: bottom
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        height: 64
        color: OrvaneTheme.dark ? Qt.rgba(1, 1, 1, 0.03) : Qt.rgba(1, 1, 1, 0.3)

        Rectangle {
            width: parent.width
            height: 1
            color: OrvaneTheme.faded(OrvaneTheme.ink, 0.1)
        }
        RowLayout {
            anchors { fill: parent; leftMargin: 26; rightMargin: 26 }
            spacing: 12

            SetupButton {
                visible: view.setup.step > 0
                title: Texts.suBack
                onClicked: view.setup.back()
            }
            Item { Layout.fillWidth: true }
            SetupButton {
                visible: view.setup.step === 5
                title: Texts.suSkip
                onClicked: view.setup.next()
            }
            SetupButton {
                title: view.setup.wayOn
                prominent: true
                onClicked: view.setup.next()
            }
        }
    }
}
