// Every decision about a file is taken on its canonical path, so that "~", "..", and links reach nothing
// more. A file that does not exist yet is judged by the place where it would be created. Callers open only
// the path returned.
#pragma once

#include <QString>

namespace orvane::PathCanonicalizer {

// Absolute, without links, "." and "..", accents as the file system has them. `home` stands for a leading "~";
// empty means this person's own. What the system itself would not open, because its links go round in circles,
// comes back with them.
QString canonical(const QString& path, const QString& home = {});
// Whether the first path is the second or lies below it, compared by whole components. Both canonical.
bool isInside(const QString& path, const QString& root);
// The home folder shown as "~", whole components only: "/home/an" does not touch "/home/anna".
QString withTilde(const QString& text, const QString& home);

} // namespace orvane::PathCanonicalizer
