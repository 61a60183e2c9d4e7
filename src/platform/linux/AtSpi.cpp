/*
 * Sends questions over D-Bus without waiting for each answer, and decodes the answers into plain
 * types. Questions keeps the calls in a queue: ask() appends one, takeAnswer() waits for the
 * oldest and runs its callback, so callbacks run in the order of asking, within takeAnswer(). A
 * failed call reaches its callback as an invalid value, which the decoders turn into an empty
 * result.
 */
#include "platform/linux/AtSpi.h"

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusVariant>

namespace orvane {

// For an answer, in milliseconds. An app that hangs costs no more than this, since all its questions wait in parallel.
static constexpr int patience = 300;

AtSpi::States::States(const QVariant& answer) {
    // Two words of 32 bits, the low one first: `isDefault` (39) is bit 7 of the second word. Any
    // other length leaves no bits set, which isGone() takes for a vanished element.
    auto words = qdbus_cast<QList<uint>>(answer);
    if (words.size() == 2) m_bits = words[0] | quint64(words[1]) << 32;
}

// Structures and arrays arrive still packed, as a QDBusArgument. Simple values and invalid answers
// do not, and must not be unpacked.
static bool isComposed(const QVariant& answer) { return answer.userType() == qMetaTypeId<QDBusArgument>(); }

static ElementHandle read(const QDBusArgument& from) {
    QString app;
    QDBusObjectPath path;
    from.beginStructure();
    from >> app >> path;
    from.endStructure();
    return {std::move(app), path.path()};
}

// Each read() moves the shared position on by one element, which is what ends the loop. labelOf()
// relies on exactly one array being consumed here.
static std::vector<ElementHandle> readAll(const QDBusArgument& from) {
    std::vector<ElementHandle> all;
    from.beginArray();
    while (!from.atEnd()) all.push_back(read(from));
    from.endArray();
    return all;
}

std::optional<ElementHandle> AtSpi::handle(const QVariant& answer) {
    if (!isComposed(answer)) return {};
    auto handle = read(answer.value<QDBusArgument>());
    // The protocol's way to say "none".
    return handle.id.endsWith("/null") ? std::nullopt : std::optional(handle);
}

std::vector<ElementHandle> AtSpi::handles(const QVariant& answer) {
    return isComposed(answer) ? readAll(answer.value<QDBusArgument>()) : std::vector<ElementHandle>();
}

std::optional<QRectF> AtSpi::box(const QVariant& answer) {
    if (!isComposed(answer)) return {};
    int x = 0, y = 0, width = 0, height = 0;
    // Must be const: on a mutable QDBusArgument, beginStructure() picks the overload that writes.
    const auto box = answer.value<QDBusArgument>();
    box.beginStructure();
    box >> x >> y >> width >> height;
    box.endStructure();
    return QRectF(x, y, width, height);
}

std::optional<ElementHandle> AtSpi::labelOf(const QVariant& relations) {
    if (!isComposed(relations)) return {};
    constexpr uint labelledBy = 2;
    std::optional<ElementHandle> label;
    const auto all = relations.value<QDBusArgument>();
    all.beginArray();
    while (!all.atEnd()) {
        uint kind = 0;
        all.beginStructure();
        all >> kind;
        // Read for relations of every kind, since the targets must be consumed before the
        // structure can end.
        auto targets = readAll(all);
        all.endStructure();
        if (kind == labelledBy && !targets.empty()) label = targets.front();
    }
    all.endArray();
    return label;
}

std::map<QString, QString> AtSpi::attributes(const QVariant& answer) {
    std::map<QString, QString> all;
    if (!isComposed(answer)) return all;
    auto read = qdbus_cast<QMap<QString, QString>>(answer);
    for (auto one = read.begin(); one != read.end(); ++one) all.emplace(one.key(), one.value());
    return all;
}

void AtSpi::Questions::ask(const ElementHandle& element, const QString& interface, const QString& method,
                           QVariantList arguments, Then then) {
    auto message = QDBusMessage::createMethodCall(element.app, element.id, interface, method);
    if (!arguments.isEmpty()) message.setArguments(arguments);
    // Asking about an app that has quit must not launch it again.
    message.setAutoStartService(false);
    // A deadline that has passed leaves 0, which is raised to 1 ms so that the call still gets a
    // valid limit.
    int limit = m_deadline ? int(std::max<qint64>(m_deadline->remainingTime(), 1)) : patience;
    m_underWay.push_back({m_bus.asyncCall(message, limit), std::move(then)});
}

// One property at a time: a request for all of them crashes apps with some versions of Qt.
void AtSpi::Questions::property(const ElementHandle& element, const QString& interface, const QString& name,
                                Then then) {
    static const QString properties = "org.freedesktop.DBus.Properties", get = "Get";
    // "Get" wraps the value in a variant of its own. It is unwrapped here, so `then` sees the same
    // kind of value as after a plain ask().
    ask(element, properties, get, {interface, name},
        [then = std::move(then)](const QVariant& answer) { then(answer.value<QDBusVariant>().variant()); });
}

bool AtSpi::Questions::takeAnswer() {
    if (m_underWay.empty()) return false;
    // Off the queue before its callback runs, because the callback may ask more questions or take
    // answers itself.
    auto oldest = std::move(m_underWay.front());
    m_underWay.pop_front();
    oldest.call.waitForFinished();
    auto answer = oldest.call.reply();
    // An error reply carries its message as an argument, which must not pass for a value.
    auto values = answer.type() == QDBusMessage::ReplyMessage ? answer.arguments() : QVariantList();
    oldest.then(values.size() > 1 ? QVariant(values) : values.value(0));
    return true;
}

} // namespace orvane
