/*
 * Settles the time of a call before the person approves it, words entries for the model and for
 * the person, and reads the time span of a list. A call that sets a time goes through prepare,
 * which lets chosenTime parse it and hold it against the person's words; the result is either a
 * refusal with a sentence for the model or the arguments with a summary added. Nothing is stored
 * here: the present moment and the time zone come from the clock that is passed in.
 */
#include "calendar/CalendarTools.h"

#include "base/Text.h"
#include "foundation/LocalTime.h"

#include <ranges>

namespace orvane::CalendarTools {

std::vector<Tool> all(Services services) {
    auto tools = reminderTools(services);
    for (auto& tool : eventTools(services)) tools.push_back(std::move(tool));
    return tools;
}

Task<Tool::Preparation> prepare(JsonObject arguments, QString title, RequestScope scope, const Clock& clock,
                                AppLanguage language) {
    // Tells the two kinds of call apart: a string in "when" makes it a reminder, and without one
    // the time is read from "start".
    bool isEvent = !arguments["when"].isString();
    auto now = clock.localNow();
    SpokenTime::Purpose purpose{.kind = isEvent ? SpokenTime::Purpose::Kind::event
                                                : SpokenTime::Purpose::Kind::reminder};
    auto when = chosenTime(arguments.text(isEvent ? "start" : "when"), now, scope, purpose);
    if (!when.moment) co_return Tool::Preparation::refused(when.problem);
    auto exact = isEvent ? *when.moment : SpokenTime::exact(*when.moment, scope, now);
    // Written back with its seconds, and only when it differs from the chosen moment. An event's
    // arguments are left alone, since its exact time is the chosen one.
    if (exact != *when.moment) arguments.set("when", exact.toString("yyyy-MM-dd HH:mm:ss"));
    arguments.set("summary", LocalTime::spoken(*when.moment, now, language) + " — " + arguments.text(title));
    co_return Tool::Preparation::ready(arguments);
}

LocalTime::When chosenTime(const QString& text, const QDateTime& now, const RequestScope& scope,
                           const SpokenTime::Purpose& purpose) {
    auto when = LocalTime::parse(text, now);
    if (when.moment) {
        if (auto doubt = SpokenTime::doubt(*when.moment, scope, now, purpose)) return {{}, *doubt};
        return when;
    }
    // Reading by time zone alone also accepts a past time. Only a time on today's date earns the
    // hint: at 09:00, "06:00" today suggests what the person's words name, or else 06:00 tomorrow.
    auto past = LocalTime::parse(text, now.timeZone());
    if (!past || past->date() != now.date()) return when;
    // At nine, a small model takes "alarm at 6" for 6 o'clock today.
    auto named = SpokenTime::named(*past, scope, now, purpose);
    when.problem +=
        " Perhaps they mean " + LocalTime::written(named.value_or(past->addDays(1)), now.timeZone()) + ".";
    return when;
}

QString spoken(const QDateTime& moment, const Services& services) {
    return LocalTime::spoken(moment, services.clock.localNow(), AppLanguage::en);
}

QString spokenTime(const Entry& entry, const Services& services) {
    return entry.time ? spoken(*entry.time, services) : "No due date";
}

QString named(const Entry& entry) { return "\"" + entry.title + "\" [id: " + entry.id + "]"; }

QString listed(const std::vector<Entry>& entries, const Services& services) {
    std::vector<QString> lines;
    for (const auto& one : entries | std::views::take(5))
        lines.push_back("[" + one.id + "] " + one.title + " (" + spokenTime(one, services) + ")");
    return Text::joined(lines, "; ");
}

QString summary(L10n::Key action, const Entry& entry, const Services& services) {
    auto language = services.language.language();
    auto time = entry.time ? LocalTime::spoken(*entry.time, services.clock.localNow(), language)
                           : L10n::text(L10n::Key::reminderNoDate, language);
    return L10n::text(action, language) + ": " + entry.title + " (" + time + ")";
}

// A missing or blank note gives an empty text, so callers can append the result without a check.
QString noteLine(const std::optional<QString>& notes) {
    auto text = notes.value_or("").trimmed();
    return text.isEmpty() ? text : " — note: " + Text::first(text, 120);
}

Span span(const JsonObject& arguments, const Clock& clock) {
    Span span;
    auto zone = clock.localNow().timeZone();
    auto read = [&](const char* key, LocalTime::Boundary boundary) {
        auto text = arguments.text(key);
        auto moment = LocalTime::parseFlexibleBoundary(text, boundary, zone);
        if (!text.isEmpty() && !moment)
            throw Error("\"" + text + "\" is not a valid date (use yyyy-MM-dd or yyyy-MM-dd HH:mm).");
        return moment;
    };
    // A bound that is left out stays empty. Equal bounds end at the last second of their day:
    // "2026-10-23 00:00" twice gives 00:00:00 to 23:59:59.
    span.from = read("from", LocalTime::Boundary::begin);
    span.to = read("to", LocalTime::Boundary::end);
    // "From midnight to midnight" means that whole day.
    if (span.from && span.from == span.to)
        span.to = LocalTime::at(span.from->date().addDays(1), {0, 0}, zone).addSecs(-1);
    return span;
}

} // namespace orvane::CalendarTools
