// An e-mail's dialogs can add what the preview does not show: hidden text, one of the person's pictures, the address behind
// a link. So Orvane writes nothing into them.
#pragma once

#include "acting/ScreenAgentTools.h"

namespace orvane::LetterDialog {

// The refusal if this window is such a dialog; else nothing.
Task<std::optional<QString>> refusal(SnapshotPointer look, ScreenAgentTools::Services services,
                                     RequestScope scope);

} // namespace orvane::LetterDialog
