// The tools that work the person's current app: they look, read, click, fill, press keys and scroll. To send, delete or
// pay, they make a call that the person approves. Main thread.
#pragma once

#include "base/Settings.h"
#include "people/PeopleBook.h"
#include "people/PersonChoice.h"
#include "safety/AirGap.h"
#include "safety/PathPolicy.h"
#include "safety/SendBook.h"
#include "screen/FieldWriter.h"
#include "tools/Tool.h"

namespace orvane::ScreenAgentTools {

struct Services {
    Platform computer;
    Clock& clock;
    const Settings& settings;
    ScreenSession& screen;
    FieldWriter& writer;
    const AirGap& airGap;
    SendBook& sends;
    PeopleBook& people;
    PersonChoice& choice;
    const PathPolicy& paths;
};

// In the order in which the model reads them.
std::vector<Tool> all(Services services);

Tool look(Services services);
Tool readWindow(Services services);
Tool click(Services services);
Tool fill(Services services);
Tool pressKey(Services services);
Tool scroll(Services services);
Tool proposeSend(Services services);
Tool confirmClick(Services services);
// Writes at the caret once the person has agreed: in a document, never in a message.
Tool typeText(Services services);
// Whether the person agreed to typing for good.
inline constexpr auto typesWithoutAskingSetting = "orvane.type.autoApprove";

// The ways to approve a send, a deletion or a payment.
const std::set<QString>& previewChannels();

} // namespace orvane::ScreenAgentTools
