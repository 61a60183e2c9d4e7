// Writes a whole e-mail in the person's name: the question to the model, and what is made of its reply.
//
//     auto letter = co_await LetterTools::write({.about = "Nghỉ phép thứ sáu", .sender = "Trần Lan"}, provider, scope);
#pragma once

#include "foundation/AppLanguage.h"
#include "inference/InferenceProvider.h"
#include "request/Understanding.h"

namespace orvane::LetterTools {

// What it is written from.
struct Brief {
    // What it is for, with the facts that the person gave.
    QString about;
    std::optional<QString> to;
    // Chooses the instructions, the salutation and the closing.
    AppLanguage language = AppLanguage::en;
    // The names of the files that go with it.
    std::optional<QString> attachments;
    QString sender;
    // Lines about the sender.
    std::vector<QString> known;
    // Of a third language to write in, with the English instructions.
    std::optional<QString> languageCode;
    std::vector<QString> facts;
    // What it answers to, and the sender's own documents.
    std::vector<Understanding::Material> reference, own;
    // What an earlier version claimed of the sender, and their documents do not show.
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
// Without marks, gaps to fill in and bare salutations; signed.
Letter tidy(const QString& reply, const Brief& brief);

// The language in which the person asks for the text: "bằng tiếng Anh", "in English".
std::optional<AppLanguage> statedLanguage(const QString& text);
bool looksVietnamese(const QString& text);

} // namespace orvane::LetterTools
