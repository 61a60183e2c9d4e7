// The app in which the assistant looks and acts for one request, once it opened or chose one. A part of the
// request:
//
//     scope->part<WorkingApp>().app = opened;
#pragma once

#include "request/RequestScope.h"
#include "screen/FocusMemory.h"

namespace orvane {

struct WorkingApp {
    std::optional<App> app;
    // The window that was opened there for a page, if any.
    std::optional<quint64> window{};
    // It was opened for this request, or a page in it, and nothing was done there since: it may be all that was wanted.
    bool wasOnlyOpened = false;

    // The one for this request while it runs, else the one in which the person works.
    static std::optional<App> of(const RequestScope& scope, const Apps& apps, const FocusMemory& focus) {
        const auto& chosen = scope->part<WorkingApp>().app;
        return chosen && apps.isRunning(*chosen) ? chosen : focus.target();
    }
};

} // namespace orvane
