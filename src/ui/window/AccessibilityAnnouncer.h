// Has a screen reader say something that appears without being focused.
#pragma once

#include <QString>

namespace orvane::AccessibilityAnnouncer {

enum class Priority { low, medium, high };

// Does nothing while no screen reader listens.
void announce(const QString& message, Priority priority);

} // namespace orvane::AccessibilityAnnouncer
