// The one gate for what leaves the computer. A page reads at once what is typed into it, an address carries its words to
// its site, and a file goes whole. The person is asked when private text that they did not say would leave while outside
// text is in the conversation. Without outside text only the person can have wanted it.
//
//     Leaving::note({"lease.txt"}, text, scope);                          // for everything that is read
//     auto question = Leaving::question({"shop.example", "4417"}, scope);
//     // "The page shop.example would get the number 4417 from lease.txt."
//     if (!question.isEmpty()) … ask the person, then noteAgreed, so that nobody is asked twice
#pragma once

#include "tools/Tool.h"

#include <QUrl>

namespace orvane::Leaving {

// Where a private text was read.
struct Source {
    enum class Kind {
        // A file, an app, a site, or an earlier answer based on one of them.
        read,
        // What Orvane knows of the person and their contacts. A search for the weather may contain where they live.
        known,
        // The titles of windows and tabs. Anybody can write them, so they also count as outside text.
        titles,
    };
    // The person's name for it: "lease.txt", "Thunderbird", "mail.example".
    QString place;
    Kind kind = Kind::read;
    // The person named it, so text written in their name may contain it.
    bool isNamed = false;
    // An earlier request of the conversation read it.
    bool isEarlier = false;
    // The place is a site's host, which knows the text already.
    bool isSite = false;
};
void note(const Source& source, const QString& text, const RequestScope& scope);
// Whether this request read something private.
bool hasRead(const RequestScope& scope);

struct Parcel {
    // The receiver. Empty for the person's own search engine, and for an app.
    QString site;
    QString text;
    // The person chose that site in Settings, to search or to find music. Only it learns of the names looked up there.
    bool isToChosenSite = false;
    // An address or a search has words of its own, even for a question.
    bool isLookUp = false;
    // A part of a letter or message, which the person sees before it goes.
    bool isMessage = false;
    // The app or site in whose settings the text is an address: whatever comes later may go there.
    QString app{};
};
// The text in an address beside its site. Empty if the person wrote the address themselves.
Parcel carriedBy(const QUrl& address, const std::set<QString>& chosenSites, const RequestScope& scope);

// Whether the person gave each word of the text, or Orvane knows it as a name. Numbers and dates have many forms.
bool isFamiliar(const QString& text, const RequestScope& scope);

// Empty when no question is needed.
QString question(const Parcel& parcel, const RequestScope& scope);
// For a whole file, which goes to a page or to an app.
QString questionForFile(const QString& site, const QString& app, const QString& path,
                        const RequestScope& scope);
void noteAgreed(const Parcel& parcel, const RequestScope& scope);

// For tools: `prepared` adds the question to the call, above the text `shown`; `mustAsk` says whether a call has one.
Tool::Preparation prepared(JsonObject arguments, const QString& question, const QString& shown);
bool mustAsk(const JsonObject& arguments, const RequestScope& scope);
inline const std::set<QString> preparedKeys{"leaves", "summary"};

} // namespace orvane::Leaving
