// What a click does that nobody can take back, and to what. The control's words tell, or else its place: "Yes" in a dialog
// that asks whether to delete something, "Continue" below a total and the number of a card.
//
//     if (auto loss = Irreversible::kind(element, *look)) … confirm_click
#pragma once

#include "screen/ScreenSnapshot.h"

namespace orvane::Irreversible {

enum class Kind { payment, deletion };

std::optional<Kind> kind(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);

// Whether it says yes to a question of trust: to an add-on, or to what a site or a program may do. What others get in that
// way they keep, so the person alone answers it.
bool trusts(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);

// Whether it puts what lies on the clipboard where a line of it runs, or where a site or other programs get it, and not into
// a text of the person's.
bool pastes(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);

// Whether it shows a password that is hidden: it would be read with the window.
bool reveals(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);

// What stands with the control, or was chosen for it, as the person reads it: the texts of its row, of its dialog, the
// chosen files, the total. Two rows with a "Delete" each give two texts. Empty where the window tells nothing.
QString subject(const ScreenSnapshot::Element& control, const ScreenSnapshot& look);
// The same without what only the clock changes in it: "2 minutes ago" becomes "3 minutes ago" while the person reads.
QString comparable(const QString& subject);

} // namespace orvane::Irreversible
