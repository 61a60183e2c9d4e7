/*
 * Gives a draft its texts: a hash that identifies it, a sentence for the person, and the arguments
 * of the send call, which carry that hash along. They are worked out from the fields at each call,
 * so arguments made before a field changed still hold the old hash.
 */
#include "safety/OutboundDraft.h"

#include "base/Crypto.h"
#include "base/Text.h"
#include "foundation/L10n.h"

namespace orvane {

QString OutboundDraft::fingerprint() const {
    // These separators cannot occur in a field, so different drafts never give the same text.
    const QString unit(QChar(0x1F)), record(QChar(0x1E));
    std::vector<QString> parts{rawValue(kind), Text::joined(recipients, unit), subject.value_or(""), body,
                               Text::joined(attachments, unit)};
    // An unknown sender adds no part at all. An empty part would add a separator and so change the
    // hash.
    if (!from.isEmpty()) parts.push_back(from);
    return QString::fromLatin1(Crypto::sha256(Text::joined(parts, record).toUtf8()).toHex());
}

QString OutboundDraft::summary(AppLanguage language) const {
    using L10n::Key;
    constexpr int mostOfBody = 140;
    auto who = recipients.empty() ? "…" : Text::joined(recipients, ", ");
    if (kind == SendKind::call) return L10n::format(Key::previewSayCall, language, {who, app});
    // A long e-mail is told by its subject alone. With 300 characters in the body, an e-mail gives
    // the subject, while a chat message gives the shortened body.
    if (kind == SendKind::email && Text::isLongerThan(body, mostOfBody))
        return L10n::format(Key::previewSayLetter, language, {who, subject.value_or("")});
    return L10n::format(Key::previewSayMessage, language, {who, app, Text::shortened(body, mostOfBody)});
}

JsonObject OutboundDraft::arguments() const {
    JsonObject arguments{{"recipients", Text::joined(recipients, ", ")},
                         {"body", body},
                         {"app", app},
                         {"window", window},
                         {"fingerprint", fingerprint()},
                         {"kind", rawValue(kind)}};
    // What is unknown is left out and not set to an empty text, so a missing key means that the
    // draft has no such value.
    if (!site.isEmpty()) arguments.set("site", site);
    if (subject) arguments.set("subject", *subject);
    if (!from.isEmpty()) arguments.set("from", from);
    if (!attachments.empty()) arguments.set("attachments", Text::joined(attachments, "\n"));
    if (area) {
        std::vector<QString> numbers;
        for (double number : {area->x(), area->y(), area->width(), area->height()}) {
            // The cast drops the fraction: x 10.7, y 20, width 300.5 and height 40 become
            // "10,20,300,40".
            numbers.push_back(QString::number(qint64(number)));
        }
        arguments.set("area", Text::joined(numbers, ","));
    }
    return arguments;
}

const std::set<QString>& OutboundDraft::preparedKeys() {
    static const std::set<QString> keys{"recipients",   "body",           "app",        "window",
                                        "fingerprint",  "subject",        "area",       "attachments",
                                        "already_sent", "pressed_before", "first_time", "airgap_sealed",
                                        "site",         "from",           "summary"};
    return keys;
}

} // namespace orvane
