// A message or call that is about to leave the computer when the assistant presses Send or Call in another app. It is read
// off the screen, shown to the person, and remembered after the send.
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
    // The sender, when the window offers several: "Minh <minh@example.com>".
    QString from;
    QString body;
    QString app;
    QString window;
    // The site of the web page. A page can choose any title.
    QString site;
    // The compose form on the screen, if known.
    std::optional<QRectF> area;
    // File names.
    std::vector<QString> attachments;
    // The attachments' paths, as far as the window shows them. Some apps read the files only when they send.
    std::vector<QString> paths;
    // Attached things that cannot be read, as the window names them. Such a draft is never sent.
    std::vector<QString> unread;

    // Identifies what is sent: the same message in another window has the same fingerprint.
    QString fingerprint() const;
    // One sentence, for reading aloud or in passing.
    QString summary(AppLanguage language) const;
    // The arguments of the send tool's call, texts only: what the person sees in the preview.
    JsonObject arguments() const;
    // All arguments that the send tool fills in itself: those above and a few more.
    static const std::set<QString>& preparedKeys();

    bool operator==(const OutboundDraft&) const = default;
};

} // namespace orvane
