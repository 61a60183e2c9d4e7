// Options by which a command that only looks would write a file, start a program or read what it was not given.
#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace orvane::ShellOptions {

// "sort -o writes files": the first such option among the arguments; nothing when there is none.
std::optional<QString> refusal(const QString& executable, const std::vector<QString>& arguments);

// Whether the argument at this place names no file, although it may look like one: a separator ("cut -d/"), a
// pattern ("grep /b/").
bool isText(const QString& executable, const std::vector<QString>& arguments, size_t index);

} // namespace orvane::ShellOptions
