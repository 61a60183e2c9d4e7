// Decisions about a file use its canonical path, so that "~", ".." and links reach nothing more. A file that does not exist
// yet counts by the place where it would be created. Callers open only the returned path.
#pragma once

#include <QString>

namespace orvane::PathCanonicalizer {

// Absolute, without links, "." and "..", with accents as the file system has them. `home` replaces a leading "~"; empty
// means this person's home. Circular links, which the system would not open either, stay in the path.
QString canonical(const QString& path, const QString& home = {});
// Whether the first path is the second or lies below it. Compares whole components. Both must be canonical.
bool isInside(const QString& path, const QString& root);
// Shows the home folder as "~". Only whole components match: "/home/an" does not touch "/home/anna".
QString withTilde(const QString& text, const QString& home);

} // namespace orvane::PathCanonicalizer
