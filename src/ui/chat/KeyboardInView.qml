// Scrolls to the item that the person reached by keyboard.
import QtQuick

QtObject {

    required property Flickable list
    signal moved()

    readonly property Item focused: list.Window.activeFocusItem
    onFocusedChanged: {
        if (!focused?.visualFocus || !isInList(focused)) return
        let top = focused.mapToItem(list.contentItem, 0, 0).y
        let first = list.originY - list.topMargin
        let last = Math.max(list.originY + list.contentHeight + list.bottomMargin - list.height, first)
        let wanted = Math.max(Math.min(list.contentY, top - 14), top + focused.height + 14 - list.height)
        list.contentY = Math.min(Math.max(wanted, first), last)
        moved()
    }
    function isInList(item) {
        return item !== null && (item === list.contentItem || isInList(item.parent))
    }
}
