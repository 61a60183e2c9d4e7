// Sees to it that a letter in the person's name claims nothing of them that their own documents and words do not show.
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane::LetterBrief {

// The statements about the sender that nothing supports, as they stand in the letter. None without documents, and none when
// the model gave no usable answer.
Task<std::vector<QString>> unsupported(QString letter, std::vector<QString> documents, QString words,
                                       InferenceProvider& provider, Clock& clock, RequestScope scope);
std::vector<Message> groundingPrompt(const QString& letter, const std::vector<QString>& documents,
                                     const QString& words);
// Of one line, with what stands between them: a sentence ends before a blank or at the line's end, and not in "3.5 years",
// "Mr. Minh" or "J. Tran".
std::vector<QString> sentences(const QString& line);
// The letter without the sentences that hold them.
QString without(const std::vector<QString>& statements, const QString& letter);

// The sender's full name as their CV writes it, where its first lines hold it.
std::optional<QString> name(const QString& cv, const QString& known);

} // namespace orvane::LetterBrief
