// What a request needs, as understood before the work began. Part of its request:
//
//     auto& understanding = scope->part<Understanding>();
#pragma once

#include "request/Need.h"

#include <QUrl>

#include <algorithm>
#include <optional>
#include <set>
#include <vector>

namespace orvane {

struct Understanding {
    struct FileUse {
        // The person's name for the file.
        QString name;
        // The file goes along with an e-mail or message.
        bool attach = false;
        // The file is about the person themselves, such as their CV.
        bool aboutSender = false;
        bool operator==(const FileUse&) const = default;
    };
    // Text that was read for the request: a file, a page, a pasted text.
    struct Material {
        QString name;
        QString kind;
        QString text;
        bool aboutSender = false;
        std::optional<QString> path;
        // The text is the whole file.
        bool isWhole = true;
        bool operator==(const Material&) const = default;
    };

    // One sentence, in the model's words.
    QString task;
    // False when the model's reply could not be read.
    bool wasRead = false;
    // The request asks for a letter, message or document in the person's name.
    bool writesForPerson = false;
    bool send = false;
    // The language of the text to write. Empty when there is none.
    QString language;
    std::vector<FileUse> files;
    std::vector<QString> recipients;
    // Texts that the person gave in quotation marks.
    QString exactSubject;
    QString exactText;
    // Empty: the screen is enough. Absent: the model did not say.
    std::optional<std::set<Need>> needs;
    // Set when the request asks for several actions.
    std::vector<QString> steps;
    std::vector<QUrl> links;
    bool pasted = false;
    // What the text must say, and one question about what only the person knows.
    std::vector<QString> facts;
    std::optional<QString> missing;
    std::vector<Material> material;

    bool wants(Need need) const { return needs && needs->contains(need); }
    // A question, for which nothing has to change.
    bool onlyAsks() const;
    std::vector<FileUse> attach() const {
        auto attached = files;
        std::erase_if(attached, [](const FileUse& file) { return !file.attach; });
        return attached;
    }
    bool operator==(const Understanding&) const = default;
};

} // namespace orvane
