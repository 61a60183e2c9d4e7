// Routes the events of requests: all to the island, those about a region to its card, the others to the chat. Main thread.
#pragma once

#include "kernel/OrvaneKernel.h"

namespace orvane {

class KernelEventBridge {
public:
    using Receiver = std::function<void(const AgentEvent::Event&)>;
    struct Receivers {
        Receiver island;
        Receiver chat;
        std::function<void(const AgentEvent::Event&, const PhantomSelection&)> selection;
    };

    KernelEventBridge(OrvaneKernel& kernel, Receivers receivers)
        : m_events(kernel.events.connect(
            [receivers = std::move(receivers)](const AgentEvent::Event& event, const TaskOrigin& origin) {
                if (receivers.island) receivers.island(event);
                auto* region = std::get_if<PhantomSelection>(&origin);
                if (region && receivers.selection) receivers.selection(event, *region);
                if (!region && receivers.chat) receivers.chat(event);
            })) {}

private:
    Subscription m_events;
};

} // namespace orvane
