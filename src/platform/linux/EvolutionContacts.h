// The address books in Evolution Data Server, those of online accounts included.
#pragma once

#include "platform/Contacts.h"

namespace orvane {

class EvolutionContacts : public Contacts {
public:
    Task<std::vector<ContactCard>> matching(QString text) override;
    Task<std::optional<ContactCard>> me() override;
};

} // namespace orvane
