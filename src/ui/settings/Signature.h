// What emails are signed with, in a few rows: here and in the setup.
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
    // The person wanted it from their contacts, which hold nothing about them.
    bool isUnknown = false;

    struct Services {
        Settings& settings;
        Permissions& permissions;
        const PeopleBook& people;
        // Requested once these go: looking into the contacts goes on when the person has left the rows.
        std::stop_token life;
        std::shared_ptr<Observable<bool>> isUnknown = std::make_shared<Observable<bool>>(false);
    };

    static Signature stored(const Services& services);

    Form::Section draw(const Words& words) const;
    // Carries out what was done in it; false when that was something else.
    static bool act(const Act& act, const Services& services);
};

} // namespace orvane
