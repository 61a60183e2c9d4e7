// A minimal service on the bus for a test.
#pragma once

#include <QDBusConnection>
#include <QDBusError>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDBusVirtualObject>

namespace orvane {

class FakeService : public QDBusVirtualObject {
public:
    explicit FakeService(const QString& name,
                         const QString& bus = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"))
        : m_name(name), m_bus(QDBusConnection::connectToBus(bus, name)) {
        m_bus.registerVirtualObject("/", this, QDBusConnection::SubPath);
        m_bus.registerService(name);
    }
    ~FakeService() override { QDBusConnection::disconnectFromBus(m_name); }

    void send(const QDBusMessage& signal) { m_bus.send(signal); }

    QVariantMap properties;
    QStringList called;
    QDBusMessage last;
    QVariantList reply;
    // Callers get no answer, as from a service that hangs.
    bool hangs = false;

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override {
        auto arguments = message.arguments();
        last = message;
        auto property = arguments.value(1).toString();
        if (hangs) {
            called.append(message.member());
            return connection.send(message.createErrorReply(QDBusError::NoReply, "Nothing came in time"));
        }
        if (message.member() == "Get") {
            connection.send(
                message.createReply(QVariant::fromValue(QDBusVariant(properties.value(property)))));
            return true;
        }
        if (message.member() == "Set") {
            properties[property] = arguments.value(2).value<QDBusVariant>().variant();
        } else {
            called.append(message.member());
        }
        connection.send(message.createReply(message.member() == "Set" ? QVariantList() : reply));
        return true;
    }

private:
    QString m_name;
    QDBusConnection m_bus;
};

} // namespace orvane
