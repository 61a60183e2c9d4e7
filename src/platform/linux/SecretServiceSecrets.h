// The keychain of this desktop, whichever program keeps it: GNOME Keyring, KWallet, KeePassXC. They share one
// interface on the session bus, the Secret Service.
#pragma once

#include "platform/Secrets.h"

#include <QDBusConnection>
#include <QDBusObjectPath>
#include <QMap>

#include <atomic>
#include <chrono>

namespace orvane {

class SecretServiceSecrets : public Secrets {
public:
    // `patience` is how long the service may take to answer.
    explicit SecretServiceSecrets(QDBusConnection bus = QDBusConnection::sessionBus(),
                                  std::chrono::milliseconds patience = std::chrono::seconds(10));

    std::optional<QByteArray> read(const Item& item) override;
    void write(const Item& item, const QByteArray& secret) override;
    void remove(const Item& item) override;
    void unlock() override;

private:
    class Session;
    using Paths = QList<QDBusObjectPath>;
    using Attributes = QMap<QString, QString>;
    struct Found {
        Paths unlocked;
        Paths locked;
    };

    QVariantList call(const QString& path, const char* interface, const char* method,
                      const QVariantList& arguments);
    Found search(const Attributes& attributes);
    // Throws when the item is there but locked.
    Paths find(const Item& item);
    // Where the person's new items go; "/" when there is none yet.
    QString defaultCollection();
    // Lets the service show its window, and returns when the person is done with it.
    void showPrompt(const QString& prompt);

    QDBusConnection m_bus;
    const std::chrono::milliseconds m_patience;
    // A service that hangs gets no calls until then, or until unlock(): otherwise every step of a request would wait for it.
    std::atomic<std::chrono::steady_clock::time_point> m_hangsUntil{};
};

} // namespace orvane
