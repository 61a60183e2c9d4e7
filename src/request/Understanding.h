// What a request needs, as it was understood before the work began. Part of its request:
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
        // The text is all that the file holds.
        bool isWhole = true;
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
    // Empty when it needs nothing more than the screen; absent when that was not said.
    std::optional<std::set<Need>> needs;
    // When several actions were asked for.
    std::vector<QString> steps;
    std::vector<QUrl> links;
    bool pasted = false;
    // What the text must say, and one question for what cannot be written without the person.
    std::vector<QString> facts;
    std::optional<QString> missing;
    std::vector<Material> material;

    bool wants(Need need) const { return needs && needs->contains(need); }
    std::vector<FileUse> attach() const {
        auto attached = files;
        std::erase_if(attached, [](const FileUse& file) { return !file.attach; });
        return attached;
    }
    bool operator==(const Understanding&) const = default;
};

} // namespace orvane
