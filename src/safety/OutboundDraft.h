// What is about to leave the computer when the assistant presses Send or Call in another app. Read off the
// screen, shown to the person, and remembered once it went.
#pragma once

#include "base/JsonValue.h"
#include "foundation/AppLanguage.h"
#include "safety/SendKind.h"

#include <QRectF>

#include <set>

namespace orvane {

struct OutboundDraft {
    SendKind kind = SendKind::message;
    // Addresses or names, in reading order.
    std::vector<QString> recipients;
    // Only for an e-mail.
    std::optional<QString> subject;
    // The sender, where the window has several to choose from: "Minh <minh@example.com>".
    QString from;
    QString body;
    QString app;
    QString window;
    // Of the web page on which it stands: pages give themselves any title.
    QString site;
    // The compose form on the screen, where it is known.
    std::optional<QRectF> area;
    // File names.
    std::vector<QString> attachments;
    // Where they lie, as far as the window tells: some apps read them only when they send.
    std::vector<QString> paths;
    // What goes along and cannot be read, as the window calls it. Such a draft is never sent.
    std::vector<QString> unread;

    // Of what is sent, wherever it is shown: the same message in another window has the same one.
    QString fingerprint() const;
    // In a sentence, for those who hear of it or read it in passing.
    QString summary(AppLanguage language) const;
    // For the send tool's call, texts only: what the person sees in the preview.
    JsonObject arguments() const;
    // The arguments that the send tool fills in itself: those above, and some of its own.
    static const std::set<QString>& preparedKeys();

    bool operator==(const OutboundDraft&) const = default;
};

} // namespace orvane
