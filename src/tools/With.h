// A tool's `prepare` or `run` from a function of its family. The function gets the services, the arguments, and the scope
// if it takes one. A member function works as well.
//
//     .run = with(services, addReminder),
//     .run = with(this, &JobQueue::schedule),
#pragma once

#include "tools/Tool.h"

#include <functional>

namespace orvane {

template <class Services, class Function>
auto with(Services services, Function function) {
    return [=](JsonObject arguments, RequestScope scope) {
        if constexpr (std::is_invocable_v<Function, Services, JsonObject, RequestScope>)
            return std::invoke(function, services, std::move(arguments), std::move(scope));
        else
            return std::invoke(function, services, std::move(arguments));
    };
}

} // namespace orvane
