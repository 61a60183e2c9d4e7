/*
 * Asks fprintd over the system bus whether a registered finger touches the reader. recognise()
 * claims the reader, starts a verification and waits on m_result, which verified() finishes when
 * the signal VerifyStatus brings the last result. There is one m_result, so recognitions must not
 * overlap.
 */
#include "platform/linux/LinuxFingerprint.h"

#include <QDBusObjectPath>

namespace orvane {

static const QString service = "net.reactivated.Fprint";
static const QString deviceInterface = service + ".Device";
// An empty name means the account that asks.
static const QVariantList thisAccount{QString()};

static Task<std::optional<Bus::Object>> reader(QDBusConnection bus) {
    Bus::Object manager{service, "/net/reactivated/Fprint/Manager", service + ".Manager"};
    QVariantList answer;
    try {
        // The first question starts the service, which then looks for readers.
        answer = co_await Bus::ask(bus, manager, "GetDefaultDevice", {}, std::chrono::seconds(10));
    } catch (const Error&) {
        // Without fprintd or a reader the question fails, which counts as having no device, not as
        // an error.
        co_return std::nullopt;
    }
    co_return Bus::Object{service, answer.value(0).value<QDBusObjectPath>().path(), deviceInterface};
}

LinuxFingerprint::LinuxFingerprint() {
    QDBusConnection::systemBus().connect(service, "", deviceInterface, "VerifyStatus", this,
                                         SLOT(verified(QString, bool)));
}

void LinuxFingerprint::verified(const QString& result, bool isOver) {
    // Earlier results only ask for another try, as when the finger moved too fast.
    if (isOver) m_result.finish(result);
}

Task<bool> LinuxFingerprint::isReady() {
    auto bus = QDBusConnection::systemBus();
    auto device = co_await reader(bus);
    if (!device) co_return false;
    auto fingers = co_await Bus::call(bus, *device, "ListEnrolledFingers", thisAccount);
    co_return fingers && !fingers->value(0).toStringList().isEmpty();
}

Task<bool> LinuxFingerprint::recognise(std::stop_token stop) {
    auto bus = QDBusConnection::systemBus();
    auto device = co_await reader(bus);
    if (!device) co_return false;
    // Fails while another program waits for a finger.
    auto claimed = co_await Bus::call(bus, *device, "Claim", thisAccount);
    if (!claimed) co_return false;

    QString result;
    for (int tries = 3; tries > 0; --tries) {
        Completion<QString> ended;
        // Set before VerifyStart, so that even an immediate result reaches this try.
        m_result = ended;
        // A stop ends the wait with a result that is neither match nor no-match: the loop breaks,
        // but VerifyStop and Release still run before throwIfStopped().
        std::stop_callback onStop(stop, [ended] { ended.finish("stopped"); });
        QVariantList anyFinger{"any"};
        auto begun = co_await Bus::call(bus, *device, "VerifyStart", anyFinger);
        if (!begun) break;
        result = co_await outcome(ended);
        co_await Bus::call(bus, *device, "VerifyStop", {});
        // Only a wrong finger earns another try: no-match and then match gives true after two,
        // three times no-match gives false.
        if (result != "verify-no-match") break;
    }
    co_await Bus::call(bus, *device, "Release", {});
    throwIfStopped(stop);
    co_return result == "verify-match";
}

} // namespace orvane
