// The numbers on the icons of other apps: how much is new there. Main thread.
#pragma once

#include "base/Signal.h"

#include <QString>

namespace orvane {

class Badges {
public:
    virtual ~Badges() = default;

    // By the app's name. Apps without a number are not in it.
    virtual std::map<QString, int> all() const = 0;

    Signal<> changed;
};

} // namespace orvane
