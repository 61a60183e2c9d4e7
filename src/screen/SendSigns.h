// Reads from an app whether a letter, a message or a form went out after its button was pressed. Only new texts count, and
// a report of failure comes first.
//
//     auto sign = SendSigns::read(draft, isGone, *before, *after);
//     if (sign && sign->says == SendSigns::Says::sent) co_return told("It went: " + sign->text);
#pragma once

#include "safety/OutboundDraft.h"
#include "screen/ScreenSnapshot.h"

namespace orvane::SendSigns {

enum class Says {
    // It went. The text says how that shows.
    sent,
    // It did not. The text is the app's own.
    failed,
    // The app keeps it and sends it later. The text is the app's own.
    waits,
    // Something went wrong, and it may have gone all the same. The text is the app's own.
    trouble,
    // The form still stands there, and beside it something new: thanks, or what is missing. The text is the page's own.
    answers
};

struct Sign {
    Says says;
    QString text;
    bool operator==(const Sign&) const = default;
};

// Compares the window that sent the draft before the press and now. `isGone`: the form has left the window.
std::optional<Sign> read(const OutboundDraft& draft, bool isGone, const ScreenSnapshot& before,
                         const ScreenSnapshot& after);
// Reads a window that opened after the press.
std::optional<Sign> trouble(const ScreenSnapshot& window);

} // namespace orvane::SendSigns
