// How each kind of outgoing action looks in the windows that ask about it.
#pragma once

#include "foundation/L10n.h"
#include "safety/SendKind.h"

#include <QColor>

namespace orvane::PreviewStyle {

QColor accent(SendKind kind);
// An icon of ours.
QString symbol(SendKind kind);
L10n::Key titleKey(SendKind kind);

// "AL" for Ann Lee, of several people the first one's; nothing when no word of it begins with a letter.
QString initials(const QString& name);

} // namespace orvane::PreviewStyle
