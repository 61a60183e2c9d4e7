// Allows one Orvane per person: a second start only opens the chat or the settings of the first. Main thread.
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
    // What a second start opens.
    enum class Wish { chat, settings };

    explicit SoleInstance(Wish wish);

    // Without a session bus, every instance counts as the first.
    bool isFirst() const { return m_isFirst; }
    // The first one is there, but does not answer.
    bool isStuck() const { return !m_isFirst && m_isStuck; }
    // Kills the first one.
    void takeItsPlace();

    // Orvane was started again. Return false while this one is quitting: the new one then waits for its place.
    std::function<bool(Wish)> onActivated;

private:
    QString introspect(const QString& path) const override;
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override;

    bool m_isFirst = true;
    bool m_isStuck = false;
};

} // namespace orvane
