// Whom the person means: the names that they used for earlier recipients, and their contacts. Kept in people.json. Main
// thread.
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
        // The name that the person said, and the name in the app.
        QString said;
        QString name;
        // The site or the app.
        QString place;
        // The time of the last message there, and the number of messages.
        QDateTime at;
        qint64 uses = 1;
        bool operator==(const Alias&) const = default;
    };

    // Reads the file. A damaged one is set aside, and its good entries are kept.
    PeopleBook(QString file, Platform computer, Clock& clock);

    // The oldest first.
    const Observable<std::vector<Alias>>& aliases() const { return m_aliases; }
    // The people that these names meant before, the latest first.
    std::vector<Alias> known(const std::vector<QString>& names) const;
    struct Briefing {
        // For the model. Empty when nobody is known.
        QString text;
        std::vector<ContactCard> cards;
    };
    // Includes matching contacts.
    Task<Briefing> briefing(std::vector<QString> names) const;

    // Call this when a message was sent to them.
    void learn(const QString& said, const QString& name, const QString& place);
    // Both throw an Error when the file could not be written. Nothing is then forgotten.
    void forget(const Alias& alias);
    void forgetAll();

    bool contactsUsable() const;
    // At most five.
    Task<std::vector<ContactCard>> contacts(QString name) const;
    // The person's own card, if we may read it.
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
