#include "calendar/CalendarTools.h"

#include "base/Text.h"
#include "calendar/SpokenTime.h"
#include "foundation/LocalTime.h"

namespace orvane::CalendarTools {

std::vector<Tool> all(Services services) {
    auto tools = reminderTools(services);
    for (auto& tool : eventTools(services)) tools.push_back(std::move(tool));
    return tools;
}

Task<Tool::Preparation> prepare(JsonObject arguments, QString title, RequestScope scope, const Clock& clock,
                                AppLanguage language) {
    bool isEvent = !arguments["when"].isString();
    auto text = arguments[isEvent ? "start" : "when"].stringValue();
    auto now = clock.localNow();
    auto when = LocalTime::parse(text.value_or(""), now);
    using Kind = SpokenTime::Purpose::Kind;
    SpokenTime::Purpose purpose{.kind = isEvent ? Kind::event : Kind::reminder,
                                .title = arguments.text(title)};
    if (!when.moment) {
        co_return Tool::Preparation::refused(
            problemWith(text.value_or(""), when.problem, scope->context.currentWords(), now, purpose));
    }
    auto mismatch = SpokenTime::mismatch(*when.moment, scope->context.currentWords(), now, purpose);
    if (mismatch) co_return Tool::Preparation::refused(*mismatch);
    arguments.set("summary", LocalTime::spoken(*when.moment, now, language) + " — " + arguments.text(title));
    co_return Tool::Preparation::ready(arguments);
}

QString problemWith(const QString& time, const QString& problem, const QString& words, const QDateTime& now,
                    const SpokenTime::Purpose& purpose) {
    auto past = LocalTime::parse(time, now.timeZone());
    bool isToday = past && past->date() == now.date();
    return (isToday ? SpokenTime::mismatch(*past, words, now, purpose) : std::nullopt).value_or(problem);
}

QString spoken(const QDateTime& moment, const Services& services) {
    return LocalTime::spoken(moment, services.clock.localNow(), AppLanguage::en);
}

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
        if (!text.isEmpty() && !moment && !span.problem)
            span.problem = "\"" + text + "\" is not a valid date (use yyyy-MM-dd or yyyy-MM-dd HH:mm).";
        return moment;
    };
    span.from = read("from", LocalTime::Boundary::begin);
    span.to = read("to", LocalTime::Boundary::end);
    // "From midnight to midnight" is that day.
    if (span.from && span.from == span.to)
        span.to = LocalTime::at(span.from->date().addDays(1), {0, 0}, zone).addSecs(-1);
    return span;
}

} // namespace orvane::CalendarTools
