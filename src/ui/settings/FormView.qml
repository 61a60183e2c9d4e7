// Draws every form of the settings and the setup, and hands back what the person does in it.
import QtQuick
import Orvane

Flickable {
    id: view

    required property FormModel form
    // On both sides of the sections.
    property real margin: 24

    contentHeight: sections.height + margin
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    // The form cannot be used while a question covers it.
    enabled: !form.question.title

    KeyboardInView { list: view }

    // If the person removes a row by keyboard, the focus goes to the row that takes its place.
    Connections {
        target: view.form
        property int left: -1
        function onRowsAboutToBeRemoved(parent, first, last) {
            const focused = view.Window.activeFocusItem
            left = -1
            for (let i = first; i <= last; ++i)
                if (focused?.visualFocus && holds(rows.itemAt(i), focused)) left = first
        }
        // The items of the row are deleted a little later.
        function onRowsRemoved() { if (left >= 0) Qt.callLater(goOn) }
        function goOn() {
            rows.itemAt(Math.min(left, rows.count - 1))?.nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
        }
        function holds(place, item) {
            return item !== null && (item === place || holds(place, item.parent))
        }
    }

    Column {
        id: sections
        x: view.margin
        width: view.width - 2 * view.margin

        Repeater {
            id: rows
            model: view.form
            delegate: Item {
                id: place
                required property var entry
                required property int index

                width: sections.width
                height: part.height

                Loader {
                    id: part
                    width: parent.width
                    sourceComponent: place.entry.kind === "row" ? row : place.entry.kind === "header" ? header : footer
                }
                Component {
                    id: header
                    Item {
                        height: place.entry.text ? 40 : 14
                        PlainText {
                            anchors { left: parent.left; leftMargin: 14; bottom: parent.bottom; bottomMargin: 7 }
                            text: place.entry.text
                            font: OrvaneTheme.title(13)
                            color: OrvaneTheme.ink
                            Accessible.role: Accessible.Heading
                        }
                    }
                }
                Component {
                    id: footer
                    Item {
                        height: words.height + 10
                        PlainText {
                            id: words
                            x: 14
                            y: 6
                            width: parent.width - 28
                            text: place.entry.text
                            font: OrvaneTheme.body(12)
                            color: OrvaneTheme.paleInk
                            wrapMode: Text.Wrap
                        }
                    }
                }
                Component {
                    id: row
                    FormRow {
                        entry: place.entry
                        onChanged: value => view.form.change(place.index, value)
                        onPressed: button => view.form.press(place.index, button)
                    }
                }
            }
        }
    }

    ScrollMark { page: view }
}
