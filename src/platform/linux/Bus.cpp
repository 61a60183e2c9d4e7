/*
 * Makes D-Bus calls as coroutines, so the caller is suspended, not blocked, until the service
 * answers. `call` and `ask` both send through `reply` and differ in how they tell of a failure: an
 * empty optional or a thrown Error. Reading and setting a property are built on `call`, and so
 * share its limit of two seconds.
 */
#include "platform/linux/Bus.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>

namespace orvane {

static const QString properties = "org.freedesktop.DBus.Properties";

static Task<QDBusMessage> reply(QDBusConnection bus, Bus::Object object, QString method,
                                QVariantList arguments, std::chrono::milliseconds patience) {
    auto message = QDBusMessage::createMethodCall(object.service, object.path, object.interface, method);
    message.setArguments(arguments);
    Completion<QDBusMessage> answer;
    // The watcher lives in the coroutine's frame until the answer is there. A call that runs out
    // of patience finishes too, with an error message as its reply.
    QDBusPendingCallWatcher watcher(bus.asyncCall(message, int(patience.count())));
    QObject::connect(&watcher, &QDBusPendingCallWatcher::finished, &watcher,
                     [answer](QDBusPendingCallWatcher* call) { answer.finish(call->reply()); });
    co_return co_await outcome(answer);
}

Task<std::optional<QVariantList>> Bus::call(QDBusConnection bus, Object object, QString method,
                                            QVariantList arguments) {
    if (!bus.isConnected()) co_return std::nullopt;
    auto answer = co_await reply(bus, object, method, arguments, std::chrono::seconds(2));
    if (answer.type() != QDBusMessage::ReplyMessage) co_return std::nullopt;
    co_return answer.arguments();
}

Task<QVariantList> Bus::ask(QDBusConnection bus, Object object, QString method, QVariantList arguments,
                            std::chrono::milliseconds patience) {
    if (!bus.isConnected()) throw Error("There is no session bus.");
    auto answer = co_await reply(bus, object, method, arguments, patience);
    if (answer.type() != QDBusMessage::ReplyMessage)
        throw Error(answer.errorName(), 0, answer.errorMessage());
    co_return answer.arguments();
}

Task<QVariant> Bus::property(QDBusConnection bus, Object object, QString name) {
    // The interface that owns the property becomes an argument, so it must be read before the next
    // line replaces it.
    QVariantList arguments{object.interface, name};
    object.interface = properties;
    auto values = co_await call(bus, object, "Get", arguments);
    if (!values) co_return QVariant();
    // An empty or unexpected answer ends as an invalid QVariant, just like a failed call.
    co_return values->value(0).value<QDBusVariant>().variant();
}

Task<bool> Bus::setProperty(QDBusConnection bus, Object object, QString name, QVariant value) {
    // "Set" takes its value as a D-Bus variant; unwrapped, it would be sent with its own type.
    QVariantList arguments{object.interface, name, QVariant::fromValue(QDBusVariant(value))};
    object.interface = properties;
    auto answer = co_await call(bus, object, "Set", arguments);
    co_return answer.has_value();
}

} // namespace orvane
