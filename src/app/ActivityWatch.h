// Whether Orvane does anything that the person may want to see: it listens, speaks, thinks, works, waits for their word, or
// the chat is open. Main thread.
#pragma once

#include "shell/KernelClient.h"
#include "shell/SpokenRequests.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class ActivityWatch {
public:
    // All of it outlives the watch.
    struct Sources {
        Clock& clock;
        OrvaneKernel& kernel;
        KernelClient& client;
        SpokenReplies& replies;
        SpokenRequests& requests;
        IslandModel& island;
    };

    explicit ActivityWatch(Sources sources);

    // Told in the next turn of the event loop: what ends while something else begins is no pause.
    Observable<bool> isActive;

private:
    bool look() const;

    Sources m_sources;
    Subscription m_turn;
    std::vector<Subscription> m_subscriptions;
    // Ends the connection to the island.
    QObject m_watching;
};

} // namespace orvane
