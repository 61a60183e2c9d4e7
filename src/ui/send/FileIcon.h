// The icon and the details of a file, for windows that ask about it.
#pragma once

#include "foundation/AppLanguage.h"

#include <QIcon>

#include <optional>

namespace orvane::FileIcon {

// The desktop's icon for the file's type, which is guessed from the name if the file does not exist.
QIcon icon(const std::optional<QString>& path, const QString& name);
// "~/Documents · 24 kB"; empty without a path, or when the file is gone.
QString detail(const std::optional<QString>& path, AppLanguage language);

} // namespace orvane::FileIcon
