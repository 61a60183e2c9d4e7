// The dialogs of an e-mail put into it what nobody sees there: hidden text, a picture of the person's, the address behind a link.
// So nothing is written into them: the person approves a letter by what they are shown of it.
#pragma once

#include "acting/ScreenAgentTools.h"

namespace orvane::LetterDialog {

// Why nothing is written into this window; nothing where it is no such dialog.
Task<std::optional<QString>> refusal(SnapshotPointer look, ScreenAgentTools::Services services,
                                     RequestScope scope);

} // namespace orvane::LetterDialog
