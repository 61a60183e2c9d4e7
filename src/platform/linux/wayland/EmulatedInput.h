// Keys and pointer as GNOME takes them from others: by messages over a socket, each to an object that the desktop has named
// before. This is the protocol "ei", and Orvane is its sender.
#pragma once

#include "base/Descriptor.h"

#include <QDataStream>
#include <QObject>
#include <QRectF>
#include <QSocketNotifier>

#include <map>
#include <mutex>
#include <vector>

namespace orvane {

class EmulatedInput : public QObject {
    Q_OBJECT

public:
    explicit EmulatedInput(Descriptor socket);

    // From here on any thread.

    // The desktop has keys and a pointer for us.
    bool isReady() const;
    // Where the pointer can go, as the desktop counts.
    std::vector<QRectF> screens() const;
    // Which of the person's keyboard layouts is on, from 0.
    int layout() const;

    // As the kernel numbers them.
    void key(quint32 code, bool down);
    void button(quint32 code, bool down);
    void movePointer(QPointF to);
    // Towards the person when positive.
    void turnWheel(int notches);

private:
    // A keyboard, or a pointer. What it can do are objects of their own.
    struct Device {
        std::map<QString, quint64> parts;
        std::vector<QRectF> screens;
        bool isOn = false;
    };

    void read();
    void hear(quint64 object, quint32 event, QDataStream& message);
    void introduce();
    void hearOfDevice(quint64 id, quint32 event, QDataStream& message);

    using Devices = std::map<quint64, Device>;
    // One with this part that is on.
    Devices::const_iterator with(const QString& part) const;
    template <class... Arguments>
    void send(quint64 object, quint32 request, const Arguments&... arguments);
    // What the part shall do, and that this was all for now.
    template <class... Arguments>
    void act(const QString& part, quint32 request, const Arguments&... arguments);

    const Descriptor m_socket;
    QSocketNotifier m_notifier;
    QByteArray m_unread;

    mutable std::mutex m_mutex;
    // By their numbers, the kinds that they have in the protocol.
    std::map<quint64, QString> m_objects;
    Devices m_devices;
    quint64 m_abilities = 0;
    quint32 m_serial = 0, m_turns = 0;
    int m_layout = 0;
};

} // namespace orvane
