// Announcements by name between parts that do not know one another ("orvaneLanguageChanged"). Main thread.
#pragma once

#include "base/JsonValue.h"
#include "base/Signal.h"

#include <map>

namespace orvane {

class NotificationCenter {
public:
    using Observer = std::function<void(const JsonObject& details)>;

    void post(const QString& name, const JsonObject& details = {}) const;
    Subscription observe(const QString& name, Observer observer);

private:
    std::map<QString, Signal<JsonObject>> m_byName;
};

} // namespace orvane
