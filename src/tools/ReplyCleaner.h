// Removes from a model's reply its thinking and endless repetitions.
#pragma once

#include <QString>

#include <optional>

namespace orvane::ReplyCleaner {

QString withoutThinking(const QString& reply);
// Whether the unfinished reply ends inside an open section of thinking.
bool isInsideThinking(const QString& reply);

// Some models repeat the same words until their room is used up. Returns the length of the reply before the repetition, or
// nothing when there is none.
std::optional<qsizetype> beforeRut(const QString& reply);

} // namespace orvane::ReplyCleaner
