// What a request needs, read by one short question to the model before the agent loop starts. The model may only leave
// things out: every value is held against the person's own words. Part of its request:
//
//     auto& understanding = scope->part<Understanding>();
#pragma once

#include "inference/InferenceProvider.h"
#include "models/ModelCatalogue.h"

#include <QUrl>

namespace orvane {

struct Understanding {
    struct FileUse {
        // As the person called it.
        QString name;
        // To be sent with an e-mail or message.
        bool attach = false;
        // About the person themselves, such as their CV.
        bool aboutSender = false;
        bool operator==(const FileUse&) const = default;
    };
    // What was read for the request: a file, a page, a pasted text.
    struct Material {
        QString name;
        QString kind;
        QString text;
        bool aboutSender = false;
        std::optional<QString> path;
        bool operator==(const Material&) const = default;
    };

    // One sentence, in the model's words.
    QString task;
    // False when the model gave nothing that could be read.
    bool wasRead = false;
    // A letter, message or document is to be written in the person's name.
    bool writesForPerson = false;
    bool send = false;
    // Of the text to be written; empty when none is.
    QString language;
    std::vector<FileUse> files;
    std::vector<QString> recipients;
    // What the person gave in quotation marks.
    QString exactSubject;
    QString exactText;
    // "files", "letter", "web", "system", "schedule", "code", "vision", "form" or "none".
    std::vector<QString> needs;
    // When several actions were asked for.
    std::vector<QString> steps;
    std::vector<QUrl> links;
    bool pasted = false;
    // What the text must say, and one question for what cannot be written without the person.
    std::vector<QString> facts;
    std::optional<QString> missing;
    std::vector<Material> material;

    std::vector<FileUse> attach() const;
    bool operator==(const Understanding&) const = default;

    // What the model is asked.
    static GenerateRequest request(const std::vector<QString>& said, const QString& recentConversation);
    // `said`: the person's words for this request, one text for each message.
    static Task<Understanding> read(std::vector<QString> said, QString recentConversation,
                                    InferenceProvider& provider, Clock& clock, RequestScope scope);
    // Whether the system's own model reads the requests: as the person chose, else where memory is scarce.
    static bool prefersSystemModel(ModelCatalogue::HardwareTier tier, std::optional<bool> preference,
                                   bool isAvailable);
    static Understanding parse(const QString& reply, const std::vector<QString>& said);
};

} // namespace orvane
