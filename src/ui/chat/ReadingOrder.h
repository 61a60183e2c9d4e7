// Sets the order in which screen readers and the Tab key reach items. By default it is the order of creation, which is
// wrong in a list that grows upwards.
//
//     Component.onCompleted: ReadingOrder.place(row, list.itemAtIndex(index + 1), list.itemAtIndex(index - 1))
#pragma once

#include <QtQml/qqmlregistration.h>
#include <QtQuick/QQuickItem>

namespace orvane {

class ReadingOrder : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Puts the item between its neighbours, one of which may be null.
    Q_INVOKABLE void place(QQuickItem* item, QQuickItem* before, QQuickItem* after) const {
        if (after) {
            item->stackBefore(after);
        } else if (before) {
            item->stackAfter(before);
        }
    }
};

} // namespace orvane
