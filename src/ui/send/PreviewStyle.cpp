/*
 * Maps each kind of outgoing action to its colour, icon and title, and shortens a recipient's name
 * to initials. The switches name each kind and have no default, so a compiler can warn when a new
 * kind is added; messages take the value after the switch.
 */
#include "ui/send/PreviewStyle.h"

#include "base/Text.h"
#include "ui/theme/OrvaneTheme.h"

#include <QRegularExpression>

namespace orvane {

using Kind = SendKind;

QColor PreviewStyle::accent(Kind kind) {
    switch (kind) {
    case Kind::call:
        return sRgb(0.2f, 0.78f, 0.35f);
    case Kind::post:
        return sRgb(0.55f, 0.36f, 0.96f);
    case Kind::email:
    case Kind::message:
        break;
    }
    return sRgb(0, 0.48f, 1);
}

QString PreviewStyle::symbol(Kind kind) {
    switch (kind) {
    case Kind::email:
        return "envelope.fill";
    case Kind::call:
        return "phone.fill";
    case Kind::post:
        return "square.and.arrow.up.fill";
    case Kind::message:
        break;
    }
    return "bubble.left.fill";
}

L10n::Key PreviewStyle::titleKey(Kind kind) {
    switch (kind) {
    case Kind::email:
        return L10n::Key::previewEmail;
    case Kind::call:
        return L10n::Key::previewCall;
    case Kind::post:
        return L10n::Key::previewPost;
    case Kind::message:
        break;
    }
    return L10n::Key::previewMessage;
}

QString PreviewStyle::initials(const QString& name) {
    static const QRegularExpression betweenPeople("[,;]"), betweenWords("[ ._+-]");
    auto people = name.split(betweenPeople, Qt::SkipEmptyParts);
    // A name made of nothing but separators leaves no people, so the whole text is used.
    auto first = Text::trimmedSpaces(people.isEmpty() ? name : people.first());
    // For an address, uses only the part before the host.
    if (auto at = first.indexOf('@'); at >= 0) first.truncate(at);
    QString initials;
    int words = 0;
    for (const auto& word : first.split(betweenWords, Qt::SkipEmptyParts)) {
        // Empty parts were skipped, so each word has a first character.
        auto letter = Text::first(word, 1);
        // A word that begins with a digit or a sign is passed over and not counted: "Ann 2 Lee"
        // gives "AL".
        if (!QChar::isLetter(letter.toUcs4().first())) continue;
        initials += letter.toUpper();
        // Counts words and not the length of the result, since one letter can take several units,
        // as "ß" becomes "SS".
        if (++words == 2) break;
    }
    return initials;
}

} // namespace orvane
