// What a file looks like beside its name, in windows that ask about it.
#pragma once

#include "foundation/AppLanguage.h"

#include <QIcon>

#include <optional>

namespace orvane::FileIcon {

// The desktop's icon for such a file; of a file that is not there by the ending of its name.
QIcon icon(const std::optional<QString>& path, const QString& name);
// "~/Documents · 24 kB"; empty without a path, or when the file is gone.
QString detail(const std::optional<QString>& path, AppLanguage language);

} // namespace orvane::FileIcon
