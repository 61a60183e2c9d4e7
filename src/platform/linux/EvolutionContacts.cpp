#include "platform/linux/EvolutionContacts.h"

#include "base/JsonValue.h"
#include "platform/linux/EvolutionServer.h"

#include <QRegularExpression>

namespace orvane {

static Task<std::vector<ContactCard>> find(QString query) {
    std::vector<ContactCard> cards;
    try {
        auto all = co_await EvolutionServer::find(EvolutionServer::Kind::addressBook, query);
        for (const auto& [source, texts] : all) {
            for (const auto& text : texts) cards.push_back(readVCard(text));
        }
    } catch (const Error& error) {
        qWarning("[Contacts] Not read: %s", error.what());
    }
    co_return cards;
}

Task<std::vector<ContactCard>> EvolutionContacts::matching(QString text) {
    auto has = [&](const char* field) {
        return QString(" (contains ") + jsonQuoted(field) + " " + jsonQuoted(text) + ")";
    };
    return find("(or" + has("full_name") + has("nickname") + ")");
}

Task<std::optional<ContactCard>> EvolutionContacts::me() {
    auto id = EvolutionServer::setting("org.gnome.evolution-data-server.addressbook", "self-contact-uid");
    if (id.isEmpty()) co_return std::nullopt;
    auto cards = co_await find("(is \"id\" " + jsonQuoted(id) + ")");
    if (cards.empty()) co_return std::nullopt;
    co_return cards.front();
}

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

// A line is "GROUP.NAME;PARAMETERS:value"; a long one goes on behind a line break and a blank.
ContactCard readVCard(const QString& text) {
    static const QRegularExpression continued(R"(\r?\n[ \t])");
    static const QRegularExpression pattern(R"(^(?:[\w-]+\.)?([\w-]+)(?:;(?:"[^"]*"|[^":])*+)?:(.*)$)");
    ContactCard card;
    for (const auto& line : QString(text).remove(continued).split('\n')) {
        auto found = pattern.match(line.trimmed());
        auto name = found.captured(1).toUpper();
        auto value = unescaped(found.capturedView(2));
        if (value.isEmpty()) continue;
        if (name == "FN") card.name = value;
        if (name == "NICKNAME") card.nickname = value;
        if (name == "TEL") card.phones.push_back(value);
        if (name == "EMAIL") card.emails.push_back(value);
    }
    return card;
}

} // namespace orvane
