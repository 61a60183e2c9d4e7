// What the person copied last, and where "Copy" puts things. Main thread.
#pragma once

#include "base/Task.h"

namespace orvane {

class Clipboard {
public:
    virtual ~Clipboard() = default;

    // The plain text; empty when there is none. The app that owns it is asked, so this waits, a second at
    // most.
    virtual Task<QString> text() = 0;
    virtual void setText(const QString& text) = 0;
};

} // namespace orvane
