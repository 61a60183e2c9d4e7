#include "foundation/LocalTime.h"

#include "base/Text.h"

#include <QLocale>
#include <QRegularExpression>
#include <QTimeZone>

namespace orvane::LocalTime {

static constexpr auto toTheMinute = "yyyy-MM-dd HH:mm";

namespace {

struct Read {
    QDateTime moment;
    bool hasSeconds = false;
};

// Small models add more after the time, such as a "Z" that they do not mean.
std::optional<Read> read(const QString& text, const QTimeZone& zone) {
    static const QRegularExpression pattern(R"(^(\d{4}-\d\d-\d\d)[ T](\d\d?):(\d\d)(?::(\d\d))?)");
    auto found = pattern.match(Text::trimmedSpaces(text));
    auto date = QDate::fromString(found.captured(1), Qt::ISODate);
    QTime time(found.captured(2).toInt(), found.captured(3).toInt(), found.captured(4).toInt());
    if (!date.isValid() || !time.isValid()) return {};
    return Read{at(date, time, zone), found.hasCaptured(4)};
}

} // namespace

When parse(const QString& text, const QDateTime& localNow) {
    auto found = read(text, localNow.timeZone());
    if (!found) {
        return {.problem = "\"" + text + "\" is not a time like " + QString(toTheMinute)
                           + ". Give the local date and time, e.g. 2026-10-22 08:00; if the person gave no "
                             "time, ask them."};
    }
    if (found->moment >= localNow.addSecs(-60)) return {.moment = found->moment};
    return {.problem = text + " has already passed (now is "
                       + localNow.toString(found->hasSeconds ? "yyyy-MM-dd HH:mm:ss" : toTheMinute)
                       + "). Work out the date again from Now, then call again."};
}

std::optional<QDateTime> parse(const QString& text, const QTimeZone& zone) {
    auto found = read(text, zone);
    return found ? std::optional(found->moment) : std::nullopt;
}

std::optional<QDateTime> parseFlexibleBoundary(const QString& text, Boundary boundary,
                                               const QTimeZone& zone) {
    if (auto moment = parse(text.trimmed(), zone)) return moment;
    auto date = QDate::fromString(text.trimmed().left(10), Qt::ISODate);
    if (!date.isValid()) return {};
    return boundary == Boundary::end ? at(date.addDays(1), {0, 0}, zone).addSecs(-1) : at(date, {0, 0}, zone);
}

QDateTime at(QDate date, QTime time, const QTimeZone& zone) {
    QDateTime asUtc(date, time, Qt::UTC);
    int before = zone.offsetFromUtc(asUtc.addDays(-1)), after = zone.offsetFromUtc(asUtc.addDays(1));
    auto earlier = asUtc.addSecs(-std::max(before, after)), later = asUtc.addSecs(-std::min(before, after));
    for (const auto& moment : {earlier, later}) {
        auto local = moment.toTimeZone(zone);
        if (local.date() == date && local.time() == time) return local;
    }
    return zone.nextTransition(earlier).atUtc.toTimeZone(zone);
}

bool isSameMinute(const QDateTime& one, const QDateTime& other) { return std::abs(one.secsTo(other)) < 60; }

QString spoken(const QDateTime& moment, const QDateTime& localNow, AppLanguage language) {
    auto local = moment.toTimeZone(localNow.timeZone());
    return language == AppLanguage::vi
               ? QLocale(QLocale::Vietnamese).toString(local, "HH:mm, dddd dd/MM/yyyy")
               : QLocale(QLocale::English).toString(local, "HH:mm, dddd d MMMM yyyy");
}

QString written(const QDateTime& moment, const QTimeZone& zone) {
    return moment.toTimeZone(zone).toString(toTheMinute);
}

} // namespace orvane::LocalTime
