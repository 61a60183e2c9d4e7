// Takes a model's thinking out of its reply.
#pragma once

#include <QString>

namespace orvane::ReplyCleaner {

QString withoutThinking(const QString& reply);
// Whether a reply ends, so far, inside an open section of thinking.
bool isInsideThinking(const QString& reply);

} // namespace orvane::ReplyCleaner
