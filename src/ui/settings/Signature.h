// The signature of emails, in a few rows for the settings and the setup.
#pragma once

#include "base/Observable.h"
#include "base/Settings.h"
#include "people/PeopleBook.h"
#include "platform/Permissions.h"
#include "ui/settings/Form.h"

#include <memory>
#include <stop_token>

namespace orvane {

struct Signature {
    QString name, phone;
    // The person wanted to use their contacts, which have no card about them.
    bool isUnknown = false;

    struct Services {
        Settings& settings;
        Permissions& permissions;
        const PeopleBook& people;
        // Stops with the core, because the search in the contacts goes on after the person has left the rows.
        std::stop_token life;
        std::shared_ptr<Observable<bool>> isUnknown = std::make_shared<Observable<bool>>(false);
    };

    static Signature stored(const Services& services);

    Form::Section draw(const Words& words) const;
    // Carries out what was done in its rows. False if the act belongs elsewhere.
    static bool act(const Act& act, const Services& services);
};

} // namespace orvane
