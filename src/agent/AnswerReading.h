// What an answer says of something that no tool did. It is read only there: whatever neither asks, nor owns up, nor leaves it
// to the person passes for "done".
#pragma once

#include "agent/Wording.h"

namespace orvane::AnswerReading {

enum class Stance {
    claims,
    // It asks, says no, tells what stands in the way or what the person has to do.
    ownsUp,
    // A letter, a long text.
    shows,
};
struct Asked {
    Saying request;
    // Nothing was to be done, only to be found out: "no, you are free" denies nothing.
    bool isLookup = false;
    // A tool was called. Without one, nothing is known to stand in the way.
    bool sawTools = false;
};
Stance stanceOf(const QString& answer, const Asked& asked);

// Something is different now, or is the person's. An answer about the world says neither.
bool tellsOfChange(const QString& answer);
bool saysItIsOpen(const QString& answer);

// What the assistant says that it did, though nobody may have asked for it.
bool saysItSent(const QString& answer);
bool saysItActed(const QString& answer);
// It wrote a letter, and does not show it.
bool saysItDrafted(const QString& answer);

} // namespace orvane::AnswerReading
