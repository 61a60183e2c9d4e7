// The person's address book; empty where the desktop has none. Main thread.
#pragma once

#include "base/Task.h"

#include <vector>

namespace orvane {

struct ContactCard {
    // The full name; empty when the card has none.
    QString name;
    QString nickname;
    std::vector<QString> phones;
    std::vector<QString> emails;
    bool operator==(const ContactCard&) const = default;
};

class Contacts {
public:
    virtual ~Contacts() = default;

    // The cards with this text in a name, ignoring case and accents.
    virtual Task<std::vector<ContactCard>> matching(QString text) = 0;
    virtual Task<std::optional<ContactCard>> me() = 0;
};

} // namespace orvane
