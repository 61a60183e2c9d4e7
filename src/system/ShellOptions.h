// Options with which a read-only command would write a file, start a program or read what it was not given.
#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace orvane::ShellOptions {

// "sort -o writes files": the first such option among the arguments. Absent when there is none.
std::optional<QString> refusal(const QString& executable, const std::vector<QString>& arguments);

// Whether this argument only looks like a file: a separator ("cut -d/") or a pattern ("grep /b/").
bool isText(const QString& executable, const std::vector<QString>& arguments, size_t index);

} // namespace orvane::ShellOptions
