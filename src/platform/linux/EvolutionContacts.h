// The address books in Evolution Data Server, those of online accounts included.
#pragma once

#include "platform/Contacts.h"

namespace orvane {

class EvolutionContacts : public Contacts {
public:
    Task<std::vector<ContactCard>> matching(QString text) override;
    Task<std::optional<ContactCard>> me() override;
};

// One card in the text form of address books.
ContactCard readVCard(const QString& text);

} // namespace orvane
