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
    // The window that was opened there for a page or a document, if any.
    std::optional<quint64> window{};
    // A document that was written for this request is open there.
    bool showsDocument = false;
    // The app or its page was opened for this request, and nothing was done there since. That may be all that was wanted.
    bool wasOnlyOpened = false;

    // The request's app while it runs, else the app that the person works in.
    static std::optional<App> of(const RequestScope& scope, const Apps& apps, const FocusMemory& focus) {
        const auto& chosen = scope->part<WorkingApp>().app;
        return chosen && apps.isRunning(*chosen) ? chosen : focus.target();
    }
};

} // namespace orvane
