// A web page reads what is written into it at once, long before anything is sent. So what was read elsewhere for a request,
// in a file, another app or on another site, gets there only when the person named it, or agrees.
//
//     auto learns = PageReaders::learns(field, *look, text, scope);
//     if (!learns.isEmpty()) … ask the person
#pragma once

#include "request/RequestScope.h"
#include "screen/ScreenSnapshot.h"

namespace orvane::PageReaders {

// For every look that the model is given.
void noteSeen(const ScreenSnapshot& look, const RequestScope& scope);

// A letter is written from what its request gives; other texts may hold what the model still knows of earlier ones.
enum class Since { request, conversation };

// What the page could learn with the text, as the person is told: "salaries.txt, Thunderbird". Empty where that is nothing.
QString learns(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const QString& text,
               const RequestScope& scope, Since since = Since::conversation);
// The person agreed: this page may learn of it, until the request ends.
void noteAgreed(const ScreenSnapshot::Element& field, const ScreenSnapshot& look, const RequestScope& scope);

// The same for an address that is opened: its words reach the site with it, and those of a search without a host the
// person's search engine.
QString learns(const QUrl& address, const RequestScope& scope);
void noteAgreed(const QUrl& address, const RequestScope& scope);

// How the person reads of it; empty where there is nothing to ask.
QString warning(const QString& learns, const RequestScope& scope);

} // namespace orvane::PageReaders
