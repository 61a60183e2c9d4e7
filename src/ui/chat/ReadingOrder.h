// The order in which screen readers and the Tab key come to items: that of their making, which in a list that grows upwards
// is the wrong one.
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
    // Between its neighbours, of which one may be missing.
    Q_INVOKABLE void place(QQuickItem* item, QQuickItem* before, QQuickItem* after) const {
        if (after) {
            item->stackBefore(after);
        } else if (before) {
            item->stackAfter(before);
        }
    }
};

} // namespace orvane
