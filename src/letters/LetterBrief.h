// Finds and removes claims about the sender that their own documents and words do not support.
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane::LetterBrief {

// The unsupported statements about the sender, quoted from the letter. None without documents or a usable reply.
Task<std::vector<QString>> unsupported(QString letter, std::vector<QString> documents, QString words,
                                       InferenceProvider& provider, Clock& clock, RequestScope scope);
std::vector<Message> groundingPrompt(const QString& letter, const std::vector<QString>& documents,
                                     const QString& words);
// Splits a line into sentences, which keep the blanks after them. "3.5 years", "Mr. Minh" and "J. Tran" stay whole.
std::vector<QString> sentences(const QString& line);
// The letter without the sentences that make these statements.
QString without(const std::vector<QString>& statements, const QString& letter);

// The sender's full name as the first lines of their CV write it, if they do.
std::optional<QString> name(const QString& cv, const QString& known);

} // namespace orvane::LetterBrief
