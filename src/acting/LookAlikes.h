// Asks the person which of several people or things on the screen they mean, where their words fit more than one.
#pragma once

#include "acting/ScreenAgentTools.h"

namespace orvane::LookAlikes {

// The entry of a list to click in place of `element`, or why none is to be clicked.
struct Picked {
    ScreenSnapshot::Element element;
    std::optional<QString> refusal;
};
Task<Picked> inList(ScreenSnapshot::Element element, SnapshotPointer look,
                    ScreenAgentTools::Services services, RequestScope scope);

// For a message to the open conversation, while others fit the person's words just as well. Nothing when they meant this
// one; else why nothing is to be sent.
Task<std::optional<QString>> openConversation(QString open, std::vector<QString> others, SnapshotPointer look,
                                              ScreenAgentTools::Services services, RequestScope scope);

} // namespace orvane::LookAlikes
