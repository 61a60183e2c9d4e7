/*
 * Reads iCalendar events and reminders with libical, and writes new or changed ones back as text.
 * The constructor parses all components into one calendar. `Times` turns its dates and zones into
 * seconds, `eachOccurrence` unrolls the repeating events, and `events`, `event` and `changed` pick
 * from what it visits. An occurrence is known by its UID, a slash and the time that the series
 * gave it. Changes are made to a clone, of which the text is returned, so the parsed calendar
 * stays as it was. Even const methods move libical's cursors and fill the zone cache: use one
 * object from one thread at a time.
 */
#include "platform/linux/ICalendar.h"

#include <QRegularExpression>
#include <QUuid>

#include <algorithm>
#include <map>

#include <libical/ical.h>

namespace orvane {

namespace {

// More than any calendar holds; a rule can say "every second for ever".
constexpr int mostOccurrences = 20'000;

// Copies, so the result outlives libical's buffer. Null becomes a null string.
QString textOf(const char* text) { return text ? QString::fromUtf8(text) : QString(); }

// Empty if the property is missing, which `setText` tells apart from a property with an empty
// text.
std::optional<QString> textOf(icalcomponent* component, icalproperty_kind kind) {
    auto* property = icalcomponent_get_first_property(component, kind);
    if (!property) return {};
    return textOf(icalvalue_get_text(icalproperty_get_value(property)));
}

bool has(icalcomponent* component, icalproperty_kind kind) {
    return icalcomponent_get_first_property(component, kind);
}

// Starts again from the first property each time, because the one under the cursor has just been
// taken out. Removing merely detaches a property: it must be freed as well.
void remove(icalcomponent* component, icalproperty_kind kind) {
    while (auto* property = icalcomponent_get_first_property(component, kind)) {
        icalcomponent_remove_property(component, property);
        icalproperty_free(property);
    }
}

// Takes ownership of the property. It must not be in the component yet, or `remove` would free it
// before it is added.
void replace(icalcomponent* component, icalproperty* property) {
    remove(component, icalproperty_isa(property));
    icalcomponent_add_property(component, property);
}

// Writes the zone's name beside the time, as libical does not derive that parameter from the time.
// Days and times without a zone have none to name, and UTC shows in the time itself, by its Z.
void setTime(icalcomponent* component, icalproperty* property, const icaltimetype& time) {
    auto* zone = icaltime_get_timezone(time);
    if (zone && !time.is_date && !icaltime_is_utc(time)) {
        auto* id = icaltimezone_get_tzid(const_cast<icaltimezone*>(zone));
        icalproperty_set_parameter(property, icalparameter_new_tzid(id));
    }
    replace(component, property);
}

// With a zone that libical does not know, the moment stays right, but is written in UTC.
const icaltimezone* libicalZone(const QTimeZone& zone) {
    auto* found = icaltimezone_get_builtin_timezone(zone.id().constData());
    return found ? found : icaltimezone_get_utc_timezone();
}

// The clock time in the zone at that moment, without fractions of a second. `setTime` and
// `Times::seconds` rely on the zone that is noted here.
icaltimetype timeFrom(const QDateTime& moment, const icaltimezone* zone) {
    auto time = icaltime_from_timet_with_zone(moment.toSecsSinceEpoch(), false, zone);
    time.zone = zone;
    return time;
}

// Has no zone and no hours: `setTime` writes it as a bare date.
icaltimetype dayFrom(QDate date) {
    auto day = icaltime_null_date();
    day.year = date.year();
    day.month = date.month();
    day.day = date.day();
    return day;
}

// Days, and times without a zone, are compared as written.
bool isSame(const icaltimetype& one, const icaltimetype& other) {
    // One bare date is enough to compare by day: a cancelled 20240305 matches an occurrence at
    // 20240305T090000 that has no zone.
    if (one.is_date || other.is_date) return icaltime_compare_date_only(one, other) == 0;
    if (one.zone && other.zone) return icaltime_compare(one, other) == 0;
    // The first 15 characters are date and clock time, as in 20240305T090000. This cuts off the Z
    // of UTC, so a time without a zone equals one in any zone with the same reading.
    return QByteArray(icaltime_as_ical_string(one)).left(15)
           == QByteArray(icaltime_as_ical_string(other)).left(15);
}

// `ICalendar::identity` takes this apart again.
QString idOf(icalcomponent* component, const QString& occurrence) {
    auto series = textOf(icalcomponent_get_uid(component));
    return occurrence.isEmpty() ? series : series + "/" + occurrence;
}

// An equal text is left alone, which keeps the parameters of its property. No text removes the
// property; an empty one still gets a property.
void setText(icalcomponent* component, icalproperty_kind kind, const std::optional<QString>& text,
             icalproperty* (*create)(const char*)) {
    if (textOf(component, kind) == text) return;
    remove(component, kind);
    if (text) icalcomponent_add_property(component, create(text->toUtf8().constData()));
}

// The caller owns the result. The random UID makes it a new entry, whatever id its record has.
icalcomponent* newComponent(icalcomponent_kind kind, const QString& title) {
    auto* component = icalcomponent_new(kind);
    auto id = QUuid::createUuid().toString(QUuid::WithoutBraces).toUtf8();
    icalcomponent_add_property(component, icalproperty_new_uid(id.constData()));
    icalcomponent_add_property(component, icalproperty_new_dtstamp(icaltime_current_time_with_zone(
                                              icaltimezone_get_utc_timezone())));
    icalcomponent_add_property(component, icalproperty_new_summary(title.toUtf8().constData()));
    return component;
}

// The text lies in a buffer that libical reuses, so it is copied at once.
QString written(icalcomponent* component) { return textOf(icalcomponent_as_ical_string(component)); }

} // namespace

void ICalendar::Free::operator()(icalcomponent_impl* component) const { icalcomponent_free(component); }

// ---- Times

// Reads times in the calendar's zones. A look at one week reads thousands, so each zone is looked up once, and times are
// compared as seconds.
class ICalendar::Times {
public:
    // Borrows the calendar, which must outlive this. `m_wall` is made from the member, since the
    // parameter has been moved from; that needs `local` to be declared before it.
    Times(icalcomponent* calendar, QTimeZone local)
        : local(std::move(local)), m_calendar(calendar), m_wall(libicalZone(this->local)) {}

    const QTimeZone local;

    // The parsed value lacks the zone that its TZID parameter names, so it is looked up here. With
    // an unknown name the time keeps no zone and counts as local. A missing property gives the
    // null time.
    icaltimetype of(icalproperty* property) const {
        if (!property) return icaltime_null_time();
        auto time = icalvalue_get_datetime(icalproperty_get_value(property));
        auto* zone = icalproperty_get_first_parameter(property, ICAL_TZID_PARAMETER);
        if (zone && !time.is_date && !time.zone) time.zone = find(icalparameter_get_tzid(zone));
        return time;
    }
    icaltimetype of(icalcomponent* component, icalproperty_kind kind) const {
        return of(icalcomponent_get_first_property(component, kind));
    }
    // Moves the component's property cursor, as `of` and `length` do: don't call them within a
    // loop over the same component's properties.
    std::vector<icaltimetype> allOf(icalcomponent* component, icalproperty_kind kind) const {
        std::vector<icaltimetype> times;
        for (auto* one = icalcomponent_get_first_property(component, kind); one;
             one = icalcomponent_get_next_property(component, kind)) {
            // An added date may be a period. Its start is taken, and the occurrence gets the
            // length of the series.
            if (kind == ICAL_RDATE_PROPERTY) {
                auto added = icalproperty_get_rdate(one);
                times.push_back(icaltime_is_null_time(added.time) ? added.period.start : added.time);
            } else {
                times.push_back(of(one));
            }
        }
        return times;
    }

    // A time without a zone is local time.
    qint64 seconds(const icaltimetype& time) const {
        // A bare date thus means local midnight.
        return icaltime_as_timet_with_zone(time, time.is_date || !time.zone ? m_wall : time.zone);
    }
    QDateTime moment(const icaltimetype& time) const { return moment(seconds(time)); }
    QDateTime moment(qint64 seconds) const { return QDateTime::fromSecsSinceEpoch(seconds, local); }

    // In real seconds. An end goes before a duration; with neither, a bare date lasts a day and a
    // time lasts 0 seconds.
    qint64 length(icalcomponent* event) const {
        auto start = of(event, ICAL_DTSTART_PROPERTY), end = of(event, ICAL_DTEND_PROPERTY);
        if (!icaltime_is_null_time(end)) return seconds(end) - seconds(start);
        auto* duration = icalcomponent_get_first_property(event, ICAL_DURATION_PROPERTY);
        if (duration) return icaldurationtype_as_int(icalproperty_get_duration(duration));
        return start.is_date ? 24 * 3600 : 0;
    }

    // The times of a series in the span, and perhaps some before it.
    std::vector<icaltimetype> ofSeries(icalcomponent* series, const icaltimetype& first,
                                       const Span& span) const {
        // Added dates are taken wherever they lie; `events` drops those outside its span.
        auto times = allOf(series, ICAL_RDATE_PROPERTY);
        for (auto& time : times) {
            if (!time.zone) time.zone = first.zone;
        }
        // Before the loop, because a component has only one cursor for its properties.
        auto skipped = span.from - length(series) - 2 * 24 * 3600;
        auto* property = icalcomponent_get_first_property(series, ICAL_RRULE_PROPERTY);
        // A series of added dates alone has no rule to yield its first time.
        if (!property) times.push_back(first);
        for (; property; property = icalcomponent_get_next_property(series, ICAL_RRULE_PROPERTY)) {
            auto rule = icalproperty_get_rrule(property);
            // Null for a rule that libical rejects: it then adds no times.
            auto* next = icalrecur_iterator_new(rule, first);
            // Skips past years, except where the rule counts occurrences.
            if (next && rule.count == 0 && skipped > seconds(first)) {
                // An occurrence that began up to its length before the span still reaches into it.
                // The two further days make up for the clock time set below, which can move the
                // start by almost a day. For an hourlong event at 09:00 and a span from 10 March
                // 00:00, `skipped` is 7 March 23:00, and the search starts on 7 March at 09:00.
                auto start = timeFrom(moment(skipped), first.zone ? first.zone : m_wall);
                // A rule that names no hour takes it from the start, so this must be the clock
                // time of the series, not that of the span.
                start.hour = first.hour;
                start.minute = first.minute;
                start.second = first.second;
                start.is_date = first.is_date;
                start.zone = first.zone;
                icalrecur_iterator_set_start(next, start);
            }
            // The times come in ascending order, so the first one past the span ends the search. A
            // null time means that the rule has run out.
            for (int count = 0; next && count < mostOccurrences; ++count) {
                auto time = icalrecur_iterator_next(next);
                // Must come before `seconds`, which would take a time without a zone for local
                // time.
                time.zone = first.zone;
                if (icaltime_is_null_time(time) || seconds(time) > span.to) break;
                times.push_back(time);
            }
            if (next) icalrecur_iterator_free(next);
        }
        auto cancelled = allOf(series, ICAL_EXDATE_PROPERTY);
        std::erase_if(times, [&](const icaltimetype& time) {
            return std::ranges::any_of(cancelled, [&](const icaltimetype& one) { return isSame(one, time); });
        });
        return times;
    }

private:
    // Prefers the calendar's own definition to libical's zones, which are tried by TZID and then
    // by a name such as Europe/Berlin. A failed search is remembered too, as null.
    const icaltimezone* find(const char* id) const {
        auto [known, isNew] = m_zones.try_emplace(id, nullptr);
        if (isNew) {
            known->second = icalcomponent_get_timezone(m_calendar, id);
            if (!known->second) known->second = icaltimezone_get_builtin_timezone_from_tzid(id);
            if (!known->second) known->second = icaltimezone_get_builtin_timezone(id);
        }
        return known->second;
    }

    icalcomponent* m_calendar;
    const icaltimezone* m_wall;
    mutable std::map<std::string, const icaltimezone*> m_zones;
};

// Zone definitions among the components end up in the same calendar, where `Times::find` looks for
// them. `m_times` borrows that calendar, so it has to be parsed first.
ICalendar::ICalendar(const QStringList& components, QTimeZone local)
    : m_calendar(icalparser_parse_string(
        ("BEGIN:VCALENDAR\r\nVERSION:2.0\r\n" + components.join("\r\n") + "\r\nEND:VCALENDAR\r\n").toUtf8())),
      m_times(std::make_unique<Times>(m_calendar.get(), std::move(local))) {}

// Stands here because `Times` is complete only in this file.
ICalendar::~ICalendar() = default;

// Splits at the last slash, and only if a date or time follows: "a/b/20240305T090000Z" gives "a/b"
// and "20240305T090000Z". Any other id is a UID as a whole, slashes included.
ICalendar::Identity ICalendar::identity(const QString& id) {
    static const QRegularExpression pattern(R"(^(.+)/(\d{8}(?:T\d{6}Z?)?)$)");
    auto found = pattern.match(id);
    if (!found.hasMatch()) return {id, {}};
    return {found.captured(1), found.captured(2)};
}

// One event at one time. In a series, many share the same component, whose own start is that of
// the first.
struct ICalendar::Occurrence {
    icalcomponent* component = nullptr;
    icaltimetype start;
    // Empty for an event that does not repeat.
    QString name;
    // The occurrence has no component of its own yet.
    bool isOfSeries = false;

    EventRecord record(const Times& times) const {
        auto begin = times.seconds(start), length = times.length(component);
        EventRecord event{.id = idOf(component, name),
                          .title = textOf(icalcomponent_get_summary(component)),
                          .start = times.moment(begin),
                          .end = times.moment(begin + length),
                          .isAllDay = bool(start.is_date),
                          .location = textOf(component, ICAL_LOCATION_PROPERTY),
                          .notes = textOf(component, ICAL_DESCRIPTION_PROPERTY),
                          .hasAttendees = has(component, ICAL_ATTENDEE_PROPERTY)};
        if (event.isAllDay) {
            // A day may have 23 hours.
            auto days = std::max<qint64>((length + 12 * 3600) / (24 * 3600), 1);
            // The last second of the last day. From 5 March to an end of 7 March, `length` is
            // 172800, so `days` is (172800 + 43200) / 86400 = 2 and the event ends on 6 March at
            // 23:59:59. A day of 23 hours gives 126000 / 86400 = 1.
            event.end = event.start.date().addDays(days).startOfDay(times.local).addSecs(-1);
        }
        return event;
    }
};

// Needs two passes, because a changed occurrence may stand before or after its series. The first
// also finishes with the calendar's cursor before any visitor runs. The span limits only the
// series: single events and changed occurrences are visited wherever they lie, in no order of
// time.
template <class Visit>
void ICalendar::eachOccurrence(const Span& span, Visit visit) const {
    std::vector<icalcomponent*> events;
    // Occurrences that the person moved or changed have components of their own.
    std::map<QString, std::vector<icaltimetype>> changed;
    for (auto* one = icalcomponent_get_first_component(m_calendar.get(), ICAL_VEVENT_COMPONENT); one;
         one = icalcomponent_get_next_component(m_calendar.get(), ICAL_VEVENT_COMPONENT)) {
        // Without a start there is neither a time to show nor one to repeat from.
        if (icaltime_is_null_time(m_times->of(one, ICAL_DTSTART_PROPERTY))) continue;
        events.push_back(one);
        if (has(one, ICAL_RECURRENCEID_PROPERTY))
            changed[textOf(icalcomponent_get_uid(one))].push_back(
                m_times->of(one, ICAL_RECURRENCEID_PROPERTY));
    }
    for (auto* event : events) {
        auto start = m_times->of(event, ICAL_DTSTART_PROPERTY);
        // Named by the time that the series gave it, not by its present start, so its id stays the
        // same when it is moved.
        if (has(event, ICAL_RECURRENCEID_PROPERTY)) {
            visit(
                Occurrence{event, start,
                           textOf(icaltime_as_ical_string(m_times->of(event, ICAL_RECURRENCEID_PROPERTY)))});
        } else if (has(event, ICAL_RRULE_PROPERTY) || has(event, ICAL_RDATE_PROPERTY)) {
            auto& others = changed[textOf(icalcomponent_get_uid(event))];
            for (const auto& time : m_times->ofSeries(event, start, span)) {
                // Otherwise a moved occurrence would also appear at its old time.
                if (std::ranges::none_of(others, [&](const icaltimetype& one) { return isSame(one, time); }))
                    visit(Occurrence{event, time, textOf(icaltime_as_ical_string(time)), true});
            }
        } else {
            visit(Occurrence{event, start, {}});
        }
    }
}

std::vector<EventRecord> ICalendar::events(const QDateTime& from, const QDateTime& to) const {
    std::vector<EventRecord> events;
    Span span{from.toSecsSinceEpoch(), to.toSecsSinceEpoch()};
    eachOccurrence(span, [&](const Occurrence& one) {
        auto start = m_times->seconds(one.start);
        // An event that ends exactly at `from` is left out, but one that starts there counts even
        // with a length of 0. One that starts exactly at `to` counts too.
        if (start <= span.to && (start >= span.from || start + m_times->length(one.component) > span.from))
            events.push_back(one.record(*m_times));
    });
    return events;
}

// Calls `visit` once at most, with the first match, and not at all if the id is unknown.
template <class Visit>
void ICalendar::visit(const QString& id, Visit visit) const {
    // Follows a series only as far as the day that the id names.
    auto day = QDate::fromString(identity(id).occurrence.left(8), "yyyyMMdd").startOfDay(Qt::UTC);
    // The day in the id is of the event's zone, the span of UTC; two days on either side cover the
    // difference. For 20240305T090000 the span runs from 3 to 7 March. An id without a day needs
    // no span, because single events are visited regardless.
    Span span{day.addDays(-2).toSecsSinceEpoch(), day.addDays(2).toSecsSinceEpoch()};
    bool isFound = false;
    eachOccurrence(span, [&](const Occurrence& one) {
        if (!isFound && idOf(one.component, one.name) == id) visit(one);
        isFound |= idOf(one.component, one.name) == id;
    });
}

std::optional<EventRecord> ICalendar::event(const QString& id) const {
    std::optional<EventRecord> found;
    visit(id, [&](const Occurrence& one) { found = one.record(*m_times); });
    return found;
}

// Returns the text of one component, or an empty string if the id is unknown. An occurrence of a
// series becomes a component of its own with the same UID, and the series is not touched.
QString ICalendar::changed(const EventRecord& event) const {
    QString text;
    visit(event.id, [&](const Occurrence& one) {
        auto before = one.record(*m_times);
        Component copy(icalcomponent_new_clone(one.component));
        if (one.isOfSeries) {
            // With a rule left in it, the copy would be a second series. The new property says
            // which occurrence it replaces, by the time before the change.
            for (auto kind : {ICAL_RRULE_PROPERTY, ICAL_RDATE_PROPERTY, ICAL_EXDATE_PROPERTY})
                remove(copy.get(), kind);
            setTime(copy.get(), icalproperty_new_recurrenceid(one.start), one.start);
        }
        // The copy of a series still has the start of the first occurrence, so its times are
        // written even if the person changed only the title. Otherwise unchanged times keep their
        // form, such as a duration.
        if (one.isOfSeries || event.start != before.start || event.end != before.end) {
            // A moved event stays in its zone. One without a zone gets the local one.
            auto* zone = one.start.zone ? one.start.zone : libicalZone(m_times->local);
            // For whole days the end is exclusive, while `record` gives the last second. Both 6
            // March 23:59:59 and 7 March 00:00 become an end of 7 March below.
            auto time = [&](const QDateTime& moment) {
                return before.isAllDay ? dayFrom(moment.toTimeZone(m_times->local).date())
                                       : timeFrom(moment, zone);
            };
            // The day after the last one that the event touches.
            auto end = time(before.isAllDay ? event.end.addSecs(-1).addDays(1) : event.end);
            auto start = time(event.start);
            // An event may have an end or a duration, not both.
            remove(copy.get(), ICAL_DURATION_PROPERTY);
            setTime(copy.get(), icalproperty_new_dtstart(start), start);
            setTime(copy.get(), icalproperty_new_dtend(end), end);
        }
        setText(copy.get(), ICAL_SUMMARY_PROPERTY, event.title, icalproperty_new_summary);
        setText(copy.get(), ICAL_LOCATION_PROPERTY, event.location, icalproperty_new_location);
        setText(copy.get(), ICAL_DESCRIPTION_PROPERTY, event.notes, icalproperty_new_description);
        text = written(copy.get());
    });
    return text;
}

// A repeating reminder is listed once, at its present due time; `moveOn` takes it to the next.
// Some apps note completion only in the status, others only by a time, so either counts.
std::vector<ReminderRecord> ICalendar::reminders() const {
    std::vector<ReminderRecord> reminders;
    for (auto* one = icalcomponent_get_first_component(m_calendar.get(), ICAL_VTODO_COMPONENT); one;
         one = icalcomponent_get_next_component(m_calendar.get(), ICAL_VTODO_COMPONENT)) {
        auto due = m_times->of(one, ICAL_DUE_PROPERTY);
        auto status = icalcomponent_get_status(one);
        reminders.push_back(
            {.id = textOf(icalcomponent_get_uid(one)),
             .title = textOf(icalcomponent_get_summary(one)),
             .due = icaltime_is_null_time(due) ? std::nullopt : std::optional(m_times->moment(due)),
             .isCompleted = status == ICAL_STATUS_COMPLETED || has(one, ICAL_COMPLETED_PROPERTY),
             .notes = textOf(one, ICAL_DESCRIPTION_PROPERTY)});
    }
    return reminders;
}

// Moves a repeating reminder to its next time, in place. False if it does not repeat, has no due
// time or has come to its last; it is then unchanged, and `withCompleted` marks it as done
// instead.
bool ICalendar::moveOn(icalcomponent_impl* reminder) const {
    auto* rule = icalcomponent_get_first_property(reminder, ICAL_RRULE_PROPERTY);
    auto due = m_times->of(reminder, ICAL_DUE_PROPERTY), start = m_times->of(reminder, ICAL_DTSTART_PROPERTY);
    if (!rule || icaltime_is_null_time(due)) return false;
    // The rule applies to the start, if there is one. The start itself need not match the rule.
    auto first = icaltime_is_null_time(start) ? due : start;
    auto recurrence = icalproperty_get_rrule(rule);
    auto* iterator = icalrecur_iterator_new(recurrence, first);
    if (!iterator) return false;
    icaltimetype next;
    // The rule may yield the first time itself, which is the one just completed.
    do {
        next = icalrecur_iterator_next(iterator);
        next.zone = first.zone;
    } while (!icaltime_is_null_time(next) && icaltime_compare(next, first) <= 0);
    icalrecur_iterator_free(iterator);
    if (icaltime_is_null_time(next)) return false;
    // The rule now counts from the new start: of COUNT=3, two are left.
    if (recurrence.count > 0) {
        --recurrence.count;
        icalproperty_set_rrule(rule, recurrence);
    }
    // In local time, because the clocks may change in between.
    auto wait = int(icaltime_as_timet(next) - icaltime_as_timet(first));
    // Start and due time move by the same step, which keeps their distance. A week is 604800
    // seconds, so 7 days and 0 seconds: 09:00 stays 09:00 even if the clocks change.
    auto moved = [wait](icaltimetype time) {
        constexpr int day = 24 * 3600;
        icaltime_adjust(&time, wait / day, 0, 0, wait % day);
        return time;
    };
    auto newDue = moved(due);
    setTime(reminder, icalproperty_new_due(newDue), newDue);
    if (!icaltime_is_null_time(start)) {
        start = moved(start);
        setTime(reminder, icalproperty_new_dtstart(start), start);
    }
    // Alarms at a fixed moment move by real time instead. In a week in which the clocks go forward
    // an hour, that is 601200 seconds, not 604800.
    auto seconds = m_times->seconds(newDue) - m_times->seconds(due);
    for (auto* alarm = icalcomponent_get_first_component(reminder, ICAL_VALARM_COMPONENT); alarm;
         alarm = icalcomponent_get_next_component(reminder, ICAL_VALARM_COMPONENT)) {
        auto* property = icalcomponent_get_first_property(alarm, ICAL_TRIGGER_PROPERTY);
        if (!property) continue;
        auto trigger = icalproperty_get_trigger(property);
        // An alarm relative to the start or due time moves along with it.
        if (icaltime_is_null_time(trigger.time)) continue;
        icaltime_adjust(&trigger.time, 0, 0, 0, int(seconds));
        icalproperty_set_trigger(property, trigger);
    }
    return true;
}

// Returns the reminder's new text, or an empty string if the id is unknown. Completing a repeating
// one leaves it open at its next time; reopening does not move it back.
QString ICalendar::withCompleted(const QString& id, bool completed, const QDateTime& now) const {
    for (auto* one = icalcomponent_get_first_component(m_calendar.get(), ICAL_VTODO_COMPONENT); one;
         one = icalcomponent_get_next_component(m_calendar.get(), ICAL_VTODO_COMPONENT)) {
        if (textOf(icalcomponent_get_uid(one)) != id) continue;
        Component copy(icalcomponent_new_clone(one));
        if (completed && moveOn(copy.get())) return written(copy.get());
        // Also when completing, so that an older time does not stay beside the new one. On
        // reopening, a time left here would make `reminders` list it as completed.
        remove(copy.get(), ICAL_COMPLETED_PROPERTY);
        if (completed) {
            auto time = timeFrom(now, icaltimezone_get_utc_timezone());
            icalcomponent_add_property(copy.get(), icalproperty_new_completed(time));
        }
        replace(copy.get(),
                icalproperty_new_status(completed ? ICAL_STATUS_COMPLETED : ICAL_STATUS_NEEDSACTION));
        replace(copy.get(), icalproperty_new_percentcomplete(completed ? 100 : 0));
        return written(copy.get());
    }
    return {};
}

// For a new event: the record's id is not used.
QString ICalendar::text(const EventRecord& event, const QTimeZone& local) {
    Component component(newComponent(ICAL_VEVENT_COMPONENT, event.title));
    auto start = timeFrom(event.start, libicalZone(local)), end = timeFrom(event.end, libicalZone(local));
    setTime(component.get(), icalproperty_new_dtstart(start), start);
    setTime(component.get(), icalproperty_new_dtend(end), end);
    setText(component.get(), ICAL_LOCATION_PROPERTY, event.location, icalproperty_new_location);
    setText(component.get(), ICAL_DESCRIPTION_PROPERTY, event.notes, icalproperty_new_description);
    return written(component.get());
}

QString ICalendar::text(const ReminderRecord& reminder, const QTimeZone& local) {
    Component component(newComponent(ICAL_VTODO_COMPONENT, reminder.title));
    setText(component.get(), ICAL_DESCRIPTION_PROPERTY, reminder.notes, icalproperty_new_description);
    if (reminder.due) {
        // Without a zone: due at that local time wherever the person is by then.
        auto due = timeFrom(*reminder.due, libicalZone(local));
        // Cleared after the conversion, so the local clock time remains: 17:00 is written as
        // T170000, without a Z or a zone's name.
        due.zone = nullptr;
        due.second = 0;
        icalcomponent_add_property(component.get(), icalproperty_new_due(due));
        auto* alarm = icalcomponent_new_valarm();
        // Setting a time turns this from an offset of 0 into a fixed moment, which has to be in
        // UTC. `moveOn` shifts it together with the due time.
        auto trigger = icaltriggertype_from_int(0);
        trigger.time = timeFrom(*reminder.due, icaltimezone_get_utc_timezone());
        icalcomponent_add_property(alarm, icalproperty_new_trigger(trigger));
        // An alarm of this kind must have a description, which is the text to show.
        icalcomponent_add_property(alarm, icalproperty_new_action(ICAL_ACTION_DISPLAY));
        icalcomponent_add_property(alarm, icalproperty_new_description(reminder.title.toUtf8().constData()));
        // The reminder owns the alarm from here on and frees it.
        icalcomponent_add_component(component.get(), alarm);
    }
    return written(component.get());
}

} // namespace orvane
