// Sends keys and pointer events to GNOME with the protocol "ei": messages over a socket, each to an object that the desktop
// has announced before.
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

    // Any thread may call the functions below.

    // The desktop accepts keys and pointer events from us.
    bool isReady() const;
    // The areas that the pointer can reach, in the desktop's units.
    std::vector<QRectF> screens() const;
    // The index of the person's active keyboard layout.
    int layout() const;

    // Codes are those of the Linux kernel.
    void key(quint32 code, bool down);
    void button(quint32 code, bool down);
    void movePointer(QPointF to);
    // Positive values turn it towards the person.
    void turnWheel(int notches);

private:
    // A keyboard or a pointer. Each of its abilities is an object of its own.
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
    // An active device with this part.
    Devices::const_iterator with(const QString& part) const;
    template <class... Arguments>
    void send(quint64 object, quint32 request, const Arguments&... arguments);
    // Sends one request to the part, and ends the frame.
    template <class... Arguments>
    void act(const QString& part, quint32 request, const Arguments&... arguments);

    const Descriptor m_socket;
    QSocketNotifier m_notifier;
    QByteArray m_unread;

    mutable std::mutex m_mutex;
    // The interface name of each object, by the object's number.
    std::map<quint64, QString> m_objects;
    Devices m_devices;
    quint64 m_abilities = 0;
    quint32 m_serial = 0, m_turns = 0;
    int m_layout = 0;
};

} // namespace orvane
