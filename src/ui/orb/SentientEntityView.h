// The orb itself, as large as its place allows. It moves while Orvane does something and for a while afterwards. At rest or
// out of sight it draws nothing.
//
//     SentientEntityView { orb: model; width: 72; height: 72 }        // without a model it is one that has nothing to do
#pragma once

#include "ui/orb/OrbModel.h"
#include "ui/orb/OrbRenderer.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class SentientEntityView : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(orvane::OrbModel* orb READ orb WRITE setOrb NOTIFY orbChanged)

public:
    explicit SentientEntityView(QQuickItem* parent = nullptr) : QQuickPaintedItem(parent) {}

    OrbModel* orb() const { return m_orb; }
    void setOrb(OrbModel* orb);
    // Starts the movement: something has happened, or the orb has just appeared.
    Q_INVOKABLE void wake();

    void paint(QPainter* painter) override;

Q_SIGNALS:
    void orbChanged();

protected:
    void timerEvent(QTimerEvent*) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;

private:
    void move(int pause);
    bool isSeen() const;

    OrbModel* m_orb = nullptr;
    OrbRenderer m_renderer;
    QBasicTimer m_timer;
    int m_pause = 0;
    // The time since the last picture, and since the last check that the orb is visible.
    QElapsedTimer m_sinceLast, m_sinceSeen;
};

} // namespace orvane
