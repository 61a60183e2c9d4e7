// The letter that earlier requests left open, for "ok, send it". The next request gets `LeftOpen::after(scope, …)`.
#pragma once

#include "platform/Apps.h"
#include "request/RequestScope.h"
#include "screen/UINode.h"

#include <map>
#include <set>

namespace orvane {

struct LeftOpen {
    // The people that the person named, and texts on cards and in windows that showed an address.
    std::set<QString> named, aliases, shownWithAddress;
    // The recipients that a mail app filled into an answer the person asked for.
    std::set<QString> answered;
    // The names that recipient fields showed in place of addresses.
    std::map<QString, QString> chips;

    // The email's Send button, its window and app, the letter that Orvane wrote there, and its readers.
    std::optional<UINode> email;
    ElementHandle window;
    std::optional<App> app;
    QString letter;
    std::set<QString> readers;

    static LeftOpen after(const RequestScope& scope, bool sent);
};

} // namespace orvane
