// The look of each kind of outgoing action in the windows that ask about it.
#pragma once

#include "foundation/L10n.h"
#include "safety/SendKind.h"

#include <QColor>

namespace orvane::PreviewStyle {

QColor accent(SendKind kind);
// The name of one of our icons.
QString symbol(SendKind kind);
L10n::Key titleKey(SendKind kind);

// "AL" for Ann Lee; for several people, those of the first. Empty if no word begins with a letter.
QString initials(const QString& name);

} // namespace orvane::PreviewStyle
