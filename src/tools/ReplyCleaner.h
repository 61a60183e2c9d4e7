// Takes out of a model's reply what is no part of it: its thinking, and what it says without end.
#pragma once

#include <QString>

#include <optional>

namespace orvane::ReplyCleaner {

QString withoutThinking(const QString& reply);
// Whether a reply ends, so far, inside an open section of thinking.
bool isInsideThinking(const QString& reply);

// A model in a rut writes the same words until its room is used up. How much of the reply comes before they begin again;
// nothing while it goes on as texts do.
std::optional<qsizetype> beforeRut(const QString& reply);

} // namespace orvane::ReplyCleaner
