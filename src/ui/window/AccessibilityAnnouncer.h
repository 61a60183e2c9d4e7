// Lets a screen reader read something out that appears without the focus.
#pragma once

#include <QString>

namespace orvane::AccessibilityAnnouncer {

enum class Priority { low, medium, high };

// Does nothing while no screen reader listens.
void announce(const QString& message, Priority priority);

} // namespace orvane::AccessibilityAnnouncer
