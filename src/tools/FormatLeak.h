// Replies that talk about the tool-call format instead of answering ("I will wrap all future responses in
// JSON"). Small models give them under pressure; they are neither shown nor remembered.
#pragma once

#include <QString>

namespace orvane {

// The reply holds a phrase that no honest answer does.
bool holdsFormatRepairPhrase(const QString& reply);
// The person's own words are about JSON or tool calls, so an answer may be as well.
bool asksAboutFormat(const QString& userGoal);
// The full test, with its doubtful cases: the reply reads like talk about the format, though nobody asked.
bool looksLikeFormatLeak(const QString& reply, const QString& userGoal);

} // namespace orvane
