// The letter that earlier requests of the conversation left open: "ok, send it" names nobody, and "make it shorter" means that
// letter. Part of its request; the next one gets `LeftOpen::after(scope, …)`.
#pragma once

#include "request/RequestScope.h"
#include "screen/UINode.h"

#include <map>
#include <set>

namespace orvane {

struct LeftOpen {
    // Whom the person named, and what cards and windows showed with an address then.
    std::set<QString> named, aliases, shownWithAddress;
    // Whom a mail app put into an answer that was asked for.
    std::set<QString> answered;
    // What recipients fields made of addresses.
    std::map<QString, QString> chips;

    // The button that sends it, and what Orvane wrote there for whom.
    std::optional<UINode> email;
    QString letter;
    std::set<QString> readers;

    static LeftOpen after(const RequestScope& scope, bool sent);
};

} // namespace orvane
