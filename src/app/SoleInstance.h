// One Orvane for each person: a second start only opens the chat of the first, or its settings. Main thread.
//
//     SoleInstance instance(SoleInstance::Wish::chat);
//     if (!instance.isFirst()) return 0;
//     instance.onActivated = [&](SoleInstance::Wish wish) { … };
#pragma once

#include <QDBusVirtualObject>

#include <functional>

namespace orvane {

class SoleInstance : public QDBusVirtualObject {
public:
    // What the person wants to see of it.
    enum class Wish { chat, settings };

    explicit SoleInstance(Wish wish);

    // Without a session bus nobody knows, and each one is.
    bool isFirst() const { return m_isFirst; }
    // The first one is there, but does not answer.
    bool isStuck() const { return !m_isFirst && m_isStuck; }
    // Ends that one.
    void takeItsPlace();

    // Somebody started Orvane again. False: this one is quitting, and the other waits for its place.
    std::function<bool(Wish)> onActivated;

private:
    QString introspect(const QString& path) const override;
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override;

    bool m_isFirst = true;
    bool m_isStuck = false;
};

} // namespace orvane
