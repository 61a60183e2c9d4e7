// Asks the person which one they mean when their words fit several people or things on the screen.
#pragma once

#include "acting/ScreenAgentTools.h"

namespace orvane::LookAlikes {

// The list entry to click in place of `element`, or the refusal.
struct Picked {
    ScreenSnapshot::Element element;
    std::optional<QString> refusal;
};
Task<Picked> inList(ScreenSnapshot::Element element, SnapshotPointer look,
                    ScreenAgentTools::Services services, RequestScope scope);

// Asks who a message is for, if others fit the person's words too. Nothing if the open conversation; else the refusal.
Task<std::optional<QString>> openConversation(QString open, std::vector<QString> others, SnapshotPointer look,
                                              ScreenAgentTools::Services services, RequestScope scope);

} // namespace orvane::LookAlikes
