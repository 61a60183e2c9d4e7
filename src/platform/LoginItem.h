// Whether Orvane starts when the person logs in. Main thread.
#pragma once

#include <QString>

namespace orvane {

class LoginItem {
public:
    enum class Status {
        off,
        on,
        // The person must allow it in the desktop's own settings.
        needsApproval,
        // This program is not installed where the desktop could start it.
        notFound,
    };

    virtual ~LoginItem() = default;

    virtual Status status() const = 0;
    // Throws an Error.
    virtual void set(bool on) = 0;
};

} // namespace orvane
