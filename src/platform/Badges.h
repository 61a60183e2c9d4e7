// The numbers on the icons of other apps, such as unread messages. Main thread.
#pragma once

#include "base/Signal.h"

#include <QString>

namespace orvane {

class Badges {
public:
    virtual ~Badges() = default;

    // By the app's name. Apps without a number are left out.
    virtual std::map<QString, int> all() const = 0;

    Signal<> changed;
};

} // namespace orvane
