// The person's calendar, address book and alert sounds on the simulated desktop: plain values that a test sets and checks.
#pragma once

#include "base/Text.h"
#include "platform/AlertSounds.h"
#include "platform/CalendarStore.h"
#include "platform/Contacts.h"

#include <algorithm>
#include <memory>

namespace orvane {

// Serves the calendar, contacts and alert sound interfaces from vectors in memory, so a test fills
// them beforehand and reads them afterwards. Calendar calls run fail() before they touch the
// lists, so a call that throws leaves the entries as they were. Reminders and events draw their
// ids from one counter. A looping sound counts as playing from the call to loop() until its
// subscription ends, while play() only appends to a log.
struct SimulatedCalendar : CalendarStore {
    std::vector<ReminderRecord> allReminders;
    std::vector<EventRecord> allEvents;
    // The lists for new entries. Empty: there is none.
    QString reminderList = "Personal", calendar = "Personal";
    // If set, every call fails with this error.
    QString error;

    Task<std::vector<ReminderRecord>> reminders() override {
        fail();
        co_return std::vector(allReminders);
    }
    Task<std::optional<QString>> add(ReminderRecord reminder) override {
        fail();
        // Without a list nothing is stored and no id is used up. Otherwise the id and list name
        // that the caller passed are overwritten.
        if (reminderList.isEmpty()) co_return std::nullopt;
        reminder.id = newId();
        reminder.listName = reminderList;
        allReminders.push_back(reminder);
        co_return reminder.id;
    }
    Task<> setCompleted(QString id, bool completed) override {
        fail();
        std::ranges::find(allReminders, id, &ReminderRecord::id)->isCompleted = completed;
        co_return;
    }
    Task<> removeReminders(std::vector<QString> ids) override {
        fail();
        std::erase_if(allReminders, [&](const auto& one) { return std::ranges::count(ids, one.id) > 0; });
        co_return;
    }
    Task<std::vector<EventRecord>> events(QDateTime from, QDateTime to) override {
        fail();
        auto events = allEvents;
        // Both ends count as overlap: for 10:00 to 12:00, an event from 9:00 to 10:00 stays and
        // one that starts at 12:01 goes. The erasing works on a copy, so the stored events survive
        // the query.
        std::erase_if(events, [&](const auto& one) { return one.end < from || one.start > to; });
        co_return events;
    }
    Task<std::optional<EventRecord>> event(QString id) override {
        fail();
        auto found = std::ranges::find(allEvents, id, &EventRecord::id);
        co_return found == allEvents.end() ? std::nullopt : std::optional(*found);
    }
    Task<std::optional<QString>> add(EventRecord event) override {
        fail();
        if (calendar.isEmpty()) co_return std::nullopt;
        event.id = newId();
        event.calendarName = calendar;
        allEvents.push_back(event);
        co_return event.id;
    }
    Task<> save(EventRecord event) override {
        fail();
        *std::ranges::find(allEvents, event.id, &EventRecord::id) = event;
        co_return;
    }
    Task<> removeEvent(QString id) override {
        fail();
        std::erase_if(allEvents, [&](const auto& one) { return one.id == id; });
        co_return;
    }

private:
    void fail() const {
        if (!error.isEmpty()) throw Error(error);
    }
    // Counts up before use, so the first id is "entry-1". Removing an entry does not free its
    // number, so an old id never comes to mean a newer entry.
    QString newId() { return "entry-" + QString::number(++m_ids); }

    int m_ids = 0;
};

struct SimulatedContacts : Contacts {
    std::vector<ContactCard> cards;
    std::optional<ContactCard> own;

    Task<std::vector<ContactCard>> matching(QString text) override {
        auto found = cards;
        std::erase_if(found, [&](const ContactCard& card) {
            return !Text::fold(card.name + " " + card.nickname).contains(Text::fold(text));
        });
        co_return found;
    }
    // Wrapping an optional this way copies it instead of nesting it, so an absent card stays
    // absent.
    Task<std::optional<ContactCard>> me() override { co_return std::optional(own); }
};

struct SimulatedAlertSounds : AlertSounds {
    // The sounds that play now.
    std::vector<QString> playing() const { return *m_playing; }
    // The sounds that were played once.
    std::vector<QString> played;

    Subscription loop(const QString& name) override {
        m_playing->push_back(name);
        // The subscription shares ownership of the list, so it can still end after this object is
        // gone.
        return Subscription([playing = m_playing, name] { std::erase(*playing, name); });
    }
    void play(const QString& name) override { played.push_back(name); }

private:
    std::shared_ptr<std::vector<QString>> m_playing = std::make_shared<std::vector<QString>>();
};

} // namespace orvane
