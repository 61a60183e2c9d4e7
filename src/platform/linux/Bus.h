// Calls to services on D-Bus. A service that is missing, or silent for two seconds, gives nothing; `ask` throws the reason.
//
//     auto state = co_await Bus::property(QDBusConnection::systemBus(), networkManager, "WirelessEnabled");
#pragma once

#include "base/Task.h"

#include <QDBusConnection>
#include <QDBusVariant>

#include <chrono>

namespace orvane::Bus {

struct Object {
    QString service;
    QString path;
    QString interface;
};

// The method's return values; nothing when it failed.
Task<std::optional<QVariantList>> call(QDBusConnection bus, Object object, QString method,
                                       QVariantList arguments);
// For calls whose failure matters, or that take long: throws an Error with the service's message.
Task<QVariantList> ask(QDBusConnection bus, Object object, QString method, QVariantList arguments,
                       std::chrono::milliseconds patience);
Task<QVariant> property(QDBusConnection bus, Object object, QString name);
Task<bool> setProperty(QDBusConnection bus, Object object, QString name, QVariant value);

} // namespace orvane::Bus
