// What emails are signed with, in a few rows: here and in the setup.
#pragma once

#include "base/Settings.h"
#include "people/PeopleBook.h"
#include "platform/Permissions.h"
#include "ui/settings/Form.h"

#include <stop_token>

namespace orvane {

struct Signature {
    QString name, phone;

    struct Services {
        Settings& settings;
        Permissions& permissions;
        const PeopleBook& people;
        // Requested once these go: looking into the contacts goes on when the person has left the rows.
        std::stop_token life;
    };

    static Signature stored(const Settings& settings);

    Form::Section draw(const Words& words) const;
    // Carries out what was done in it; false when that was something else.
    static bool act(const Act& act, const Services& services);
};

} // namespace orvane
