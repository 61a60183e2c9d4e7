// Tells any number of listeners that something happened. Main thread.
#pragma once

#include "base/Subscription.h"

#include <map>
#include <memory>
#include <vector>

namespace orvane {

template <class... Arguments>
class Signal {
public:
    using Listener = std::function<void(const Arguments&...)>;

    // The listener is called until the subscription ends, also when that happens inside a call.
    Subscription connect(Listener listener) const {
        auto id = m_listeners->next++;
        m_listeners->byId.emplace(id, std::make_shared<Listener>(std::move(listener)));
        return Subscription([listeners = std::weak_ptr(m_listeners), id] {
            if (auto alive = listeners.lock()) alive->byId.erase(id);
        });
    }

    // Calls the listeners in the order in which they came. They may connect, end and send again.
    void send(const Arguments&... arguments) const {
        auto listeners = m_listeners;
        std::vector<int> ids;
        for (const auto& [id, listener] : listeners->byId) ids.push_back(id);
        for (int id : ids) {
            auto found = listeners->byId.find(id);
            if (found == listeners->byId.end()) continue;
            auto listener = found->second;
            (*listener)(arguments...);
        }
    }

    bool hasListeners() const { return !m_listeners->byId.empty(); }

private:
    struct Listeners {
        std::map<int, std::shared_ptr<Listener>> byId;
        int next = 0;
    };
    std::shared_ptr<Listeners> m_listeners = std::make_shared<Listeners>();
};

} // namespace orvane
