// How each kind of outgoing action looks in the windows that ask about it.
#pragma once

#include "foundation/L10n.h"
#include "safety/SendGuard.h"

#include <QColor>

namespace orvane::PreviewStyle {

QColor accent(SendGuard::Kind kind);
// An icon of ours.
QString symbol(SendGuard::Kind kind);
L10n::Key titleKey(SendGuard::Kind kind);

// "AL" for Ann Lee, of several people the first one's; nothing when no word of it begins with a letter.
QString initials(const QString& name);

} // namespace orvane::PreviewStyle
