#include "platform/linux/Bus.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>

namespace orvane {

static constexpr int patience = 2000;
static const QString properties = "org.freedesktop.DBus.Properties";

Task<std::optional<QVariantList>> Bus::call(QDBusConnection bus, Object object, QString method,
                                            QVariantList arguments) {
    if (!bus.isConnected()) co_return std::nullopt;
    auto message = QDBusMessage::createMethodCall(object.service, object.path, object.interface, method);
    message.setArguments(arguments);
    Completion<QDBusMessage> answer;
    QDBusPendingCallWatcher watcher(bus.asyncCall(message, patience));
    QObject::connect(&watcher, &QDBusPendingCallWatcher::finished, &watcher,
                     [answer](QDBusPendingCallWatcher* call) { answer.finish(call->reply()); });
    auto reply = co_await outcome(answer);
    if (reply.type() != QDBusMessage::ReplyMessage) co_return std::nullopt;
    co_return reply.arguments();
}

Task<QVariant> Bus::property(QDBusConnection bus, Object object, QString name) {
    QVariantList arguments{object.interface, name};
    object.interface = properties;
    auto values = co_await call(bus, object, "Get", arguments);
    if (!values) co_return QVariant();
    co_return values->value(0).value<QDBusVariant>().variant();
}

Task<bool> Bus::setProperty(QDBusConnection bus, Object object, QString name, QVariant value) {
    QVariantList arguments{object.interface, name, QVariant::fromValue(QDBusVariant(value))};
    object.interface = properties;
    auto answer = co_await call(bus, object, "Set", arguments);
    co_return answer.has_value();
}

} // namespace orvane
