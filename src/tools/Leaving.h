// The one gate for what leaves the computer. A page reads what is written into it at once, an address carries its words to its
// site, and a file goes whole. The person is asked where something private would go that they did not say, and others' text
// stands in the conversation: without it nobody but them can have wanted it.
//
//     Leaving::note({"lease.txt"}, text, scope);                          // for whatever is read
//     auto question = Leaving::question({"shop.example", "4417"}, scope);
//     // "The page shop.example would get the number 4417 from lease.txt."
//     if (!question.isEmpty()) … ask the person, then noteAgreed: nobody is asked twice
#pragma once

#include "tools/Tool.h"

#include <QUrl>

namespace orvane::Leaving {

// Where something private stands.
struct Source {
    enum class Kind {
        // A file, an app, a site, an earlier answer that rests on one of them.
        read,
        // What Orvane knows of the person and of their contacts. Where they live is no secret of a search for the weather.
        known,
        // The titles of windows and tabs: anybody's words, so they also count as text from outside.
        titles,
    };
    // As the person calls it: "lease.txt", "Thunderbird", "mail.example".
    QString place;
    Kind kind = Kind::read;
    // The person named it: what is written in their name may hold it.
    bool isNamed = false;
    // An earlier request of the conversation read it.
    bool isEarlier = false;
};
void note(const Source& source, const QString& text, const RequestScope& scope);
// Whether this request read something private.
bool hasRead(const RequestScope& scope);

struct Parcel {
    // Who gets it; empty for the person's own search engine.
    QString site;
    QString text;
    // The person chose that site in Settings, to search or to find music. Nobody else learns of a name that is looked up there.
    bool isToChosenSite = false;
};
// What an address carries beside its site. Nothing where the person wrote it out themselves.
Parcel carriedBy(const QUrl& address, const std::set<QString>& chosenSites, const RequestScope& scope);

// Empty where there is nothing to ask.
QString question(const Parcel& parcel, const RequestScope& scope);
// For a whole file, which goes to a page or else to an app.
QString questionForFile(const QString& site, const QString& app, const QString& path,
                        const RequestScope& scope);
void noteAgreed(const Parcel& parcel, const RequestScope& scope);

// For tools: the call with its question, which the person reads above what is `shown`, and whether it has one.
Tool::Preparation prepared(JsonObject arguments, const QString& question, const QString& shown);
bool mustAsk(const JsonObject& arguments, const RequestScope& scope);
inline const std::set<QString> preparedKeys{"leaves", "summary"};

} // namespace orvane::Leaving
