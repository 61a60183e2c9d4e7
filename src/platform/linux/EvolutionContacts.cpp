#include "platform/linux/EvolutionContacts.h"

#include "base/JsonValue.h"
#include "platform/linux/EvolutionServer.h"
#include "platform/linux/VCard.h"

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

} // namespace orvane
