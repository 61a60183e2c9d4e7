// Options by which a command that only looks would write a file, start a program or read what it was not given.
#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace orvane::ShellOptions {

// "sort -o writes files": the first such option among the arguments; nothing when there is none.
std::optional<QString> refusal(const QString& executable, const std::vector<QString>& arguments);

} // namespace orvane::ShellOptions
