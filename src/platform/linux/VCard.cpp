/*
 * Joins continued lines, splits each into name and value, and collects the few fields that a
 * contact card has. Other lines are skipped.
 */
#include "platform/linux/VCard.h"

#include <QRegularExpression>

namespace orvane {

// "\n" written as two characters becomes a line break. After another backslash the character
// stands for itself, so "\," gives ",".
static QString unescaped(QStringView value) {
    QString text;
    for (qsizetype i = 0; i < value.size(); ++i) {
        if (value[i] == '\\' && i + 1 < value.size()) {
            ++i;
            text += value[i].toLower() == 'n' ? QChar('\n') : value[i];
        } else {
            text += value[i];
        }
    }
    return text.trimmed();
}

// A line is "GROUP.NAME;PARAMETERS:value". A long one continues after a line break and a blank.
ContactCard readVCard(const QString& text) {
    static const QRegularExpression continued(R"(\r?\n[ \t])");
    // A quoted parameter may contain a colon: `item1.TEL;X="a:b":123` gives "TEL" and "123".
    static const QRegularExpression pattern(R"(^(?:[\w-]+\.)?([\w-]+)(?:;(?:"[^"]*"|[^":])*+)?:(.*)$)");
    ContactCard card;
    for (const auto& line : QString(text).remove(continued).split('\n')) {
        auto found = pattern.match(line.trimmed());
        auto name = found.captured(1).toUpper();
        auto value = unescaped(found.capturedView(2));
        // A line that does not fit the pattern has empty captures and ends here too.
        if (value.isEmpty()) continue;
        if (name == "FN") card.name = value;
        if (name == "NICKNAME") card.nickname = value;
        if (name == "TEL") card.phones.push_back(value);
        if (name == "EMAIL") card.emails.push_back(value);
    }
    return card;
}

} // namespace orvane
