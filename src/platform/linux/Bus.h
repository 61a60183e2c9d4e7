// Questions to services on D-Bus. One that is not there, or does not answer within two seconds, gives
// nothing; `ask` says why.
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

// What the method gives back; nothing when it failed.
Task<std::optional<QVariantList>> call(QDBusConnection bus, Object object, QString method,
                                       QVariantList arguments);
// The same for those whose failures matter: throws an Error with what the service said. Some take their time.
Task<QVariantList> ask(QDBusConnection bus, Object object, QString method, QVariantList arguments,
                       std::chrono::milliseconds patience);
Task<QVariant> property(QDBusConnection bus, Object object, QString name);
Task<bool> setProperty(QDBusConnection bus, Object object, QString name, QVariant value);

} // namespace orvane::Bus
