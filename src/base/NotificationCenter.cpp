/*
 * Keeps one signal for each name: observing creates it when needed, while posting a name without
 * one does nothing.
 */
#include "base/NotificationCenter.h"

namespace orvane {

void NotificationCenter::post(const QString& name, const JsonObject& details) const {
    auto found = m_byName.find(name);
    if (found != m_byName.end()) found->second.send(details);
}

Subscription NotificationCenter::observe(const QString& name, Observer observer) {
    return m_byName[name].connect(std::move(observer));
}

} // namespace orvane
