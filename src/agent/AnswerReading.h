// What an answer says of something that no tool did. It is read only there: whatever neither asks, nor owns up, nor leaves it
// to the person passes for "done".
#pragma once

#include "agent/Wording.h"
#include "foundation/AppLanguage.h"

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

// "Often it is an old battery": that was read nowhere, and says so.
bool supposes(const QString& answer);

// "Both are closed."
bool tellsOfSeveral(const QString& answer, const Saying& request);
// "Lan and Nam know", where only one of them got the message.
bool tellsOfAnother(const QString& answer, const Saying& request, const QString& given);

// What the assistant says that it did, though nobody may have asked for it. `inText`: the answer may be a letter.
bool saysItSent(const QString& answer, const Saying& request, bool inText);
bool saysItActed(const QString& answer);
bool saysItLooked(const QString& answer);
// It names what the tools never gave: a number, a title, or a whole message. What is asked, rounded or counted on one hand is
// left out.
bool isInvented(const QString& answer, const Asked& asked, const QString& given);
// "I can't look that up": it says what the assistant is not able to do.
bool saysItCannot(const QString& answer);
// The person reads another language than this. Names and quotes do not count.
bool isInAnotherLanguage(const QString& answer, AppLanguage wanted);
// Without an accent, and with words that have none in Vietnamese either: "Battery: 64%, not charging".
bool isPlain(const QString& text);
// It says no, or takes up a word of what the tools gave.
bool tellsOfFailure(const QString& answer, const Saying& request, const QString& given);
// It wrote a letter, and does not show it.
bool saysItDrafted(const QString& answer);

} // namespace orvane::AnswerReading
