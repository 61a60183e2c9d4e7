// Replies that talk about the tool-call format instead of answering ("I will wrap all future responses in JSON"). Small
// models write them after failed calls. They are neither shown nor remembered.
#pragma once

#include <QString>

namespace orvane {

// The reply holds a phrase that no honest answer has.
bool holdsFormatRepairPhrase(const QString& reply);
// The person asks about JSON or tool calls, so an answer may talk about them.
bool asksAboutFormat(const QString& userGoal);
// The full test, with its doubtful cases: the reply talks about the format, and nobody asked.
bool looksLikeFormatLeak(const QString& reply, const QString& userGoal);

} // namespace orvane
