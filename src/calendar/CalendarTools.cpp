#include "calendar/CalendarTools.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "calendar/SpokenTime.h"
#include "foundation/LocalTime.h"
#include "tools/EarlierRuns.h"

#include <QLocale>
#include <QRegularExpression>

namespace orvane::CalendarTools {

std::vector<Tool> all(Services services) {
    auto tools = reminderTools(services);
    for (auto& tool : eventTools(services)) tools.push_back(std::move(tool));
    return tools;
}

Task<Tool::Preparation> prepare(JsonObject arguments, QString title, RequestScope scope, const Clock& clock,
                                AppLanguage language, std::optional<QDateTime> earlier) {
    bool isEvent = !arguments["when"].isString();
    auto text = arguments[isEvent ? "start" : "when"].stringValue();
    auto now = clock.localNow();
    auto when = LocalTime::parse(text.value_or(""), now);
    using Kind = SpokenTime::Purpose::Kind;
    SpokenTime::Purpose purpose{
        .kind = isEvent ? Kind::event : Kind::reminder, .title = arguments.text(title), .earlier = earlier};
    if (!when.moment) {
        co_return Tool::Preparation::refused(
            problemWith(text.value_or(""), when.problem, scope->context.currentWords(), now, purpose));
    }
    auto mismatch = SpokenTime::mismatch(*when.moment, scope->context.currentWords(), now, purpose);
    if (mismatch) co_return Tool::Preparation::refused(*mismatch);
    auto exact = isEvent ? *when.moment : SpokenTime::exact(*when.moment, scope, now, purpose);
    if (exact != *when.moment) arguments.set("when", exact.toString("yyyy-MM-dd HH:mm:ss"));
    arguments.set("summary", LocalTime::spoken(*when.moment, now, language) + " — " + arguments.text(title));
    co_return Tool::Preparation::ready(arguments);
}

QString problemWith(const QString& time, const QString& problem, const QString& words, const QDateTime& now,
                    const SpokenTime::Purpose& purpose) {
    auto past = LocalTime::parse(time, now.timeZone());
    bool isToday = past && past->date() == now.date();
    if (!isToday) return problem;
    if (auto mismatch = SpokenTime::mismatch(*past, words, now, purpose)) return *mismatch;
    // "Alarm at 6", and it is nine: a small model thinks of today.
    return problem + " If they named no day, call again with "
           + LocalTime::written(past->addDays(1), now.timeZone()) + ".";
}

std::optional<QString> problemWith(const Span& span, const QDateTime& now, const RequestScope& scope) {
    struct Told {
        bool isTold = false;
    };
    if (!span.from || !span.to) return {};
    static const QRegularExpression ofThePast(
        R"(\b(?:last|yesterday|ago|did|hôm qua|tuần trước|tháng trước|vừa rồi|vừa qua)\b)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    if (scope->context.currentWords().contains(ofThePast)) {
        if (span.from->date() <= now.date() || std::exchange(scope->part<Told>().isTold, true)) return {};
        return "Not that time: it is still to come, and they ask about the past. Call again with earlier "
               "days.";
    }
    auto day = SpokenTime::dayLeftOut(*span.from, *span.to, scope->context.currentWords(), now);
    if (!day || std::exchange(scope->part<Told>().isTold, true)) return {};
    auto date = day->toString(Qt::ISODate);
    return "Not that day: they speak of " + QLocale(QLocale::English).toString(*day, "dddd") + " " + date
           + ". Call again with from " + date + " and to " + date + ".";
}

bool changesWhatIsThere(const QString& words) {
    static const Phrases moving{
        "move",          "change",   "shift",    "push",    "postpone",  "delay",   "reschedule",
        "bring forward", "dời",      "đổi",      "lùi",     "hoãn",      "chuyển",  "sửa",
        "later",         "earlier",  "muộn hơn", "sớm hơn", "instead",   "make it", "make that",
        "i meant",       "i mean",   "actually", "thay vì", "ý mình là", "ý em là", "ý tôi là",
        "ý anh là",      "ý chị là", "nhầm"};
    static const QRegularExpression correcting(
        R"(^\W*(?:no|nope|sorry|oops|wait|not|à|ơ|ấy|không|khoan|thôi)\b)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption),
        // "Another gym alarm, 10 minutes later", "an alarm for the oil change": those there are stay.
        adding(
            R"(^\W*(?:and|và) (?!make|move|change|shift|push|set it|dời|đổi|chuyển)|\b(?:another|second|new|one more|also|too|as well|add|an? (?:\w+ ){0,2}alarm)\b|\b(?:thêm|nữa|cũng|(?:đặt|tạo|cài|hẹn)(?! lại))\b)",
            QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    // "Wake me at 5 to move the car", "the dentist again later this month": neither moves anything here.
    static const QRegularExpression otherwise(
        R"((?<!want)(?<!like)(?<!need)(?<!have)(?<!you) to \w+|\b(?:later|earlier) (?:this|today|tonight|on|in)\b)"
        R"(|(?:\d|\bgiờ|\bh|\bdậy|\bđể) (?:dời|đổi|chuyển|sửa)\b(?! (?:sang|thành|qua|lại|về|tới|đến)\b))",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    auto said = QString(words).remove(otherwise);
    return (moving.firstInLabel(said) || said.contains(correcting)) && !said.contains(adding);
}

const ToolRun* corrected(const QString& tool, const RequestScope& scope) {
    const auto* run = scope->part<EarlierRuns>().latest(tool);
    return run && changesWhatIsThere(scope->context.currentWords()) ? run : nullptr;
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
