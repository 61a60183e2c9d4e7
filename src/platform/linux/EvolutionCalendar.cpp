#include "platform/linux/EvolutionCalendar.h"

#include "base/JsonValue.h"

#include <QDBusArgument>
#include <QDBusMetaType>
#include <QRegularExpression>
#include <QSet>

namespace orvane {

QDBusArgument& operator<<(QDBusArgument& argument, const ICalendar::Identity& entry) {
    argument.beginStructure();
    argument << entry.series << entry.occurrence;
    argument.endStructure();
    return argument;
}

const QDBusArgument& operator>>(const QDBusArgument& argument, ICalendar::Identity& entry) {
    argument.beginStructure();
    argument >> entry.series >> entry.occurrence;
    argument.endStructure();
    return argument;
}

EvolutionCalendar::EvolutionCalendar(Clock& clock) : m_clock(clock) {
    qDBusRegisterMetaType<ICalendar::Identity>();
    qDBusRegisterMetaType<QList<ICalendar::Identity>>();
}

namespace {

constexpr auto everything = "#t";
// Sends no invitations and no cancellations.
constexpr uint withoutMail = 1 << 5;

QString withId(const QString& id) { return "(uid? " + jsonQuoted(ICalendar::identity(id).series) + ")"; }

QSet<QString> zonesIn(const QStringList& texts) {
    static const QRegularExpression pattern(R"(;TZID="?([^:;"]+))");
    QSet<QString> zones;
    for (auto text : texts) {
        // Long lines are broken, even in the middle of a name.
        text.remove("\r\n ").remove("\n ");
        for (auto found = pattern.globalMatch(text); found.hasNext();) zones.insert(found.next().captured(1));
    }
    return zones;
}

} // namespace

// Adds the time zones that the entries name, because some calendars define their own.
Task<std::vector<EvolutionServer::Contents>> EvolutionCalendar::find(Kind kind, QString query) {
    auto all = co_await EvolutionServer::find(kind, query);
    for (auto& contents : all) {
        for (const auto& zone : zonesIn(contents.texts)) {
            QVariantList name{zone};
            try {
                auto answer = co_await EvolutionServer::ask(kind, contents.source, "GetTimezone", name);
                contents.texts.append(answer.value(0).toString());
            } catch (const Error&) {
                // It is then read as a well-known zone, or as local time.
            }
        }
    }
    co_return all;
}

Task<EvolutionServer::Contents> EvolutionCalendar::holder(Kind kind, QString id) {
    auto all = co_await find(kind, withId(id));
    for (const auto& contents : all) {
        if (!contents.texts.empty()) co_return contents;
    }
    throw Error("There is no such entry any more.");
}

Task<std::optional<QString>> EvolutionCalendar::create(Kind kind, QString text) {
    auto source = co_await EvolutionServer::standardSource(kind);
    if (!source) co_return std::nullopt;
    QVariantList arguments{QStringList{text}, withoutMail};
    auto answer = co_await EvolutionServer::ask(kind, *source, "CreateObjects", arguments);
    co_return answer.value(0).toStringList().value(0);
}

Task<std::vector<ReminderRecord>> EvolutionCalendar::reminders() {
    auto all = co_await find(Kind::taskList, everything);
    auto read = [all, zone = zone()] {
        std::vector<ReminderRecord> reminders;
        for (const auto& [source, texts] : all) {
            for (auto& reminder : ICalendar(texts, zone).reminders()) {
                reminder.listName = source.name;
                reminders.push_back(std::move(reminder));
            }
        }
        return reminders;
    };
    co_return co_await m_worker.run(read);
}

Task<std::optional<QString>> EvolutionCalendar::add(ReminderRecord reminder) {
    return create(Kind::taskList, ICalendar::text(reminder, zone()));
}

Task<> EvolutionCalendar::setCompleted(QString id, bool completed) {
    auto [source, texts] = co_await holder(Kind::taskList, id);
    auto text = ICalendar(texts, zone()).withCompleted(id, completed, m_clock.now());
    QVariantList arguments{QStringList{text}, "all", withoutMail};
    co_await EvolutionServer::ask(Kind::taskList, source, "ModifyObjects", arguments);
}

static Task<> removeFrom(EvolutionServer::Kind kind, EvolutionServer::Source source,
                         QList<ICalendar::Identity> entries, const char* extent) {
    QVariantList arguments{QVariant::fromValue(entries), extent, withoutMail};
    co_await EvolutionServer::ask(kind, source, "RemoveObjects", arguments);
}

Task<> EvolutionCalendar::removeReminders(std::vector<QString> ids) {
    QString query = "(or";
    for (const auto& id : ids) query += " " + withId(id);
    auto all = co_await find(Kind::taskList, query + ")");
    for (const auto& [source, texts] : all) {
        QList<ICalendar::Identity> entries;
        for (const auto& reminder : ICalendar(texts, zone()).reminders()) entries.append({reminder.id, {}});
        if (!entries.empty()) co_await removeFrom(Kind::taskList, source, entries, "all");
    }
}

Task<std::vector<EventRecord>> EvolutionCalendar::events(QDateTime from, QDateTime to) {
    // The server's own search by time misses occurrences that were moved.
    auto all = co_await find(Kind::calendar, everything);
    auto read = [all, from, to, zone = zone()] {
        std::vector<EventRecord> events;
        for (const auto& [source, texts] : all) {
            for (auto& event : ICalendar(texts, zone).events(from, to)) {
                event.calendarName = source.name;
                events.push_back(std::move(event));
            }
        }
        return events;
    };
    co_return co_await m_worker.run(read);
}

Task<std::optional<EventRecord>> EvolutionCalendar::event(QString id) {
    auto all = co_await find(Kind::calendar, withId(id));
    for (const auto& [source, texts] : all) {
        auto event = ICalendar(texts, zone()).event(id);
        if (!event) continue;
        event->calendarName = source.name;
        co_return event;
    }
    co_return std::nullopt;
}

Task<std::optional<QString>> EvolutionCalendar::add(EventRecord event) {
    return create(Kind::calendar, ICalendar::text(event, zone()));
}

Task<> EvolutionCalendar::save(EventRecord event) {
    auto [source, texts] = co_await holder(Kind::calendar, event.id);
    QVariantList arguments{QStringList{ICalendar(texts, zone()).changed(event)}, "this", withoutMail};
    co_await EvolutionServer::ask(Kind::calendar, source, "ModifyObjects", arguments);
}

Task<> EvolutionCalendar::removeEvent(QString id) {
    auto holding = co_await holder(Kind::calendar, id);
    auto entry = ICalendar::identity(id);
    QList<ICalendar::Identity> entries{entry};
    auto* extent = entry.occurrence.isEmpty() ? "all" : "this";
    co_await removeFrom(Kind::calendar, holding.source, entries, extent);
}

} // namespace orvane
