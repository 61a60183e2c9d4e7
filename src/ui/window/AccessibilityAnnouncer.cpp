#include "ui/window/AccessibilityAnnouncer.h"

#include <QAccessible>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>

namespace orvane {

void AccessibilityAnnouncer::announce(const QString& message, Priority priority) {
    QString text = message.trimmed();
    if (text.isEmpty() || !QAccessible::isActive()) return;
    // Qt has no such event yet, so the signal goes out on Qt's own connection to the screen readers.
    auto signal = QDBusMessage::createSignal("/org/a11y/atspi/accessible/root", "org.a11y.atspi.Event.Object",
                                             "Announcement");
    // 1 is polite, 2 interrupts what is being read.
    int urgency = priority == Priority::high ? 2 : 1;
    signal << QString() << urgency << 0 << QVariant::fromValue(QDBusVariant(text)) << QVariantMap();
    QDBusConnection("a11y").send(signal);
}

} // namespace orvane
