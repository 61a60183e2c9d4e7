// Whether Orvane listens, speaks, thinks, works or waits for an approval, or the chat is open. Main thread.
#pragma once

#include "shell/KernelClient.h"
#include "shell/SpokenRequests.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class ActivityWatch {
public:
    // These objects must outlive the watch.
    struct Sources {
        Clock& clock;
        OrvaneKernel& kernel;
        KernelClient& client;
        SpokenReplies& replies;
        SpokenRequests& requests;
        IslandModel& island;
    };

    explicit ActivityWatch(Sources sources);

    // Changes in the next turn of the event loop, so that going from one activity straight to the next is no pause.
    Observable<bool> isActive;

private:
    bool look() const;

    Sources m_sources;
    Subscription m_turn;
    std::vector<Subscription> m_subscriptions;
    // Its destruction ends the connection to the island.
    QObject m_watching;
};

} // namespace orvane
