// Writes a whole e-mail in the person's name: prompts the model and cleans up its reply.
//
//     auto letter = co_await LetterTools::write({.about = "Nghỉ phép thứ sáu", .sender = "Trần Lan"}, provider, scope);
#pragma once

#include "foundation/AppLanguage.h"
#include "inference/InferenceProvider.h"
#include "request/Understanding.h"

namespace orvane::LetterTools {

// The material for a letter.
struct Brief {
    // The letter's purpose, with the facts that the person gave.
    QString about;
    std::optional<QString> to;
    // Chooses the instructions, the salutation and the closing.
    AppLanguage language = AppLanguage::en;
    // The names of the attached files.
    std::optional<QString> attachments;
    QString sender;
    // Lines about the sender.
    std::vector<QString> known;
    // The code of a third language to write in, with the English instructions.
    std::optional<QString> languageCode;
    std::vector<QString> facts;
    // The texts that the letter answers, and the sender's own documents.
    std::vector<Understanding::Material> reference, own;
    // Claims of an earlier version that the sender's documents do not support.
    std::vector<QString> notShown;
};

struct Letter {
    QString subject;
    // From the salutation to the name.
    QString message;
    bool operator==(const Letter&) const = default;
};

std::vector<Message> prompt(const Brief& brief);
// Throws what the provider throws.
Task<Letter> write(Brief brief, InferenceProvider& provider, RequestScope scope);
// Removes marks, gaps and bare salutations, and signs the letter.
Letter tidy(const QString& reply, const Brief& brief);

// The language in which the person asks for the text: "bằng tiếng Anh", "in English".
std::optional<AppLanguage> statedLanguage(const QString& text);
bool looksVietnamese(const QString& text);

} // namespace orvane::LetterTools
