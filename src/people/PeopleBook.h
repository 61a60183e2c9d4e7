// Whom the person means: the names that they used for those whom they wrote to, and their contacts. Kept in people.json.
// Main thread.
//
//     book.learn("chị Lan", "Lan Phương", "Messages");
//     auto known = co_await book.briefing({"Lan"});       // "Lan" is Lan Phương in Messages …
#pragma once

#include "base/Clock.h"
#include "base/Observable.h"
#include "platform/Contacts.h"
#include "platform/Platform.h"

namespace orvane {

class PeopleBook {
public:
    struct Alias {
        // As the person said it, and as the app calls them.
        QString said;
        QString name;
        // The site or the app.
        QString place;
        // When a message last went there, and how many did.
        QDateTime at;
        qint64 uses = 1;
        bool operator==(const Alias&) const = default;
    };

    // Reads the file. A damaged one is set aside, its good entries kept.
    PeopleBook(QString file, Platform computer, Clock& clock);

    // The oldest first.
    const Observable<std::vector<Alias>>& aliases() const { return m_aliases; }
    // Whom the names meant before, the latest first.
    std::vector<Alias> known(const std::vector<QString>& names) const;
    struct Briefing {
        // For the model; empty when nobody is known.
        QString text;
        std::vector<ContactCard> cards;
    };
    // The same and the contacts that fit.
    Task<Briefing> briefing(std::vector<QString> names) const;

    // A message went to them.
    void learn(const QString& said, const QString& name, const QString& place);
    // Both throw an Error when it could not be written, and nothing is then forgotten.
    void forget(const Alias& alias);
    void forgetAll();

    bool contactsUsable() const;
    // Five at most.
    Task<std::vector<ContactCard>> contacts(QString name) const;
    // The person's own card, where they let us see it.
    Task<std::optional<ContactCard>> me() const;

private:
    void save(std::vector<Alias> aliases);

    QString m_file;
    Contacts& m_contacts;
    const class Permissions& m_permissions;
    Clock& m_clock;
    Observable<std::vector<Alias>> m_aliases;
};

} // namespace orvane
