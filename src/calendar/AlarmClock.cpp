#include "calendar/AlarmClock.h"

#include "base/DueTime.h"
#include "base/StoredList.h"
#include "base/Text.h"
#include "foundation/LocalTime.h"
#include "foundation/OrvaneLog.h"
#include "platform/AlertSounds.h"
#include "platform/Power.h"

#include <algorithm>
#include <functional>
#include <set>

namespace orvane {

namespace {

using Alarm = AlarmClock::Alarm;

constexpr Duration tooLate = 1h;
constexpr qint64 snoozeSeconds = 5 * 60;
constexpr int ringMinutes = 10;

std::optional<Alarm> readAlarm(const JsonValue& json) {
    Alarm alarm{.id = QUuid(json["id"].stringValue().value_or("")),
                .at = QDateTime::fromString(json["at"].stringValue().value_or(""), Qt::ISODate).toUTC(),
                .label = json["label"].stringValue().value_or(""),
                .snoozed = json["snoozed"].intValue().value_or(-1),
                .missed = json["missed"].boolValue().value_or(false)};
    if (alarm.id.isNull() || !alarm.at.isValid() || !json["label"].isString() || alarm.snoozed < 0) return {};
    return alarm;
}

JsonObject write(const Alarm& alarm) {
    JsonObject json{{"at", alarm.at.toUTC().toString(Qt::ISODate)},
                    {"id", AlarmClock::idText(alarm)},
                    {"label", alarm.label},
                    {"snoozed", alarm.snoozed}};
    if (alarm.missed) json.set("missed", true);
    return json;
}

void sort(std::vector<Alarm>& alarms) { std::ranges::stable_sort(alarms, {}, &Alarm::at); }

std::vector<Alarm> takeMissed(std::vector<Alarm>& alarms) {
    auto missed = std::ranges::stable_partition(alarms, std::logical_not(), &Alarm::missed);
    std::vector<Alarm> taken(missed.begin(), missed.end());
    alarms.erase(missed.begin(), missed.end());
    return taken;
}

} // namespace

AlarmClock::AlarmClock(QString file, Platform computer, Clock& clock)
    : m_file(std::move(file)), m_sounds(computer.alertSounds), m_power(computer.power), m_clock(clock) {
    auto alarms = StoredList::read(m_file, readAlarm, write);
    m_missed = takeMissed(alarms);
    sort(alarms);
    m_alarms.set(std::move(alarms));
}

QString AlarmClock::idText(const Alarm& alarm) { return alarm.id.toString(QUuid::WithoutBraces).toUpper(); }

void AlarmClock::begin() {
    if (m_phase == Phase::over) return;
    m_phase = Phase::running;
    m_waking = m_power.woke.connect([this] { tick(); });
    tick();
}

void AlarmClock::save(std::vector<Alarm> waiting) const {
    if (auto ringing = m_ringing.get()) waiting.insert(waiting.begin(), *ringing);
    waiting.insert(waiting.end(), m_missed.begin(), m_missed.end());
    StoredList::save(m_file, waiting, write);
}

void AlarmClock::keep(std::vector<Alarm> waiting) {
    m_alarms.set(waiting);
    try {
        save(std::move(waiting));
    } catch (const Error& error) {
        OrvaneLog::kernel.warning("[Alarm] The alarms were not saved: " + error.description);
    }
}

// ---- Ringing

void AlarmClock::tick() {
    if (m_phase != Phase::running || m_ringing.get()) return;
    sortOutMissed();
    auto waiting = m_alarms.get();
    if (waiting.empty() || waiting.front().at > m_clock.now()) return scheduleNext();
    // The file keeps it until the person has answered.
    auto alarm = waiting.front();
    waiting.erase(waiting.begin());
    m_alarms.set(waiting);
    ring(alarm);
}

void AlarmClock::sortOutMissed() {
    auto now = m_clock.now();
    auto alarms = m_alarms.get();
    alarms.insert(alarms.end(), m_missed.begin(), m_missed.end());
    std::vector<Alarm> untold;
    for (auto& alarm : alarms) {
        bool isMissed = DueTime::isMissed(alarm.at, tooLate, now);
        if (isMissed && !alarm.missed) untold.push_back(alarm);
        alarm.missed = isMissed;
    }
    auto missed = takeMissed(alarms);
    std::erase_if(missed, [&](const Alarm& alarm) { return !DueTime::mayComeBack(alarm.at, now); });
    if (untold.empty() && missed == m_missed) return;
    m_missed = std::move(missed);
    sort(alarms);
    keep(std::move(alarms));
    for (const auto& alarm : untold) this->missed.send(alarm);
}

void AlarmClock::scheduleNext() {
    m_timer.end();
    const auto& waiting = m_alarms.get();
    if (m_phase != Phase::running || m_ringing.get() || (waiting.empty() && m_missed.empty())) return;
    auto next = waiting.empty() ? std::nullopt : std::optional(waiting.front().at);
    m_timer = m_clock.after(DueTime::untilNextLook(next, m_clock.now()), [this] { tick(); });
}

void AlarmClock::ring(const Alarm& alarm) {
    m_minutesLeft = ringMinutes;
    countDown();
    m_sound = m_sounds.loop("alarm-clock-elapsed");
    m_ringing.set(alarm);
}

// Counts single minutes, because nobody hears an alarm while the computer sleeps.
void AlarmClock::countDown() {
    m_timer = m_clock.after(1min, [this] {
        if (--m_minutesLeft <= 0) return stop();
        countDown();
    });
}

void AlarmClock::quiet(std::vector<Alarm> waiting) {
    m_sound.end();
    m_ringing.set({});
    keep(std::move(waiting));
    scheduleNext();
}

void AlarmClock::stop() {
    if (m_ringing.get()) quiet(m_alarms.get());
}

void AlarmClock::snooze() {
    auto alarm = m_ringing.get();
    if (!alarm) return;
    alarm->at = m_clock.now().addSecs(snoozeSeconds);
    ++alarm->snoozed;
    auto waiting = m_alarms.get();
    waiting.push_back(*alarm);
    sort(waiting);
    quiet(std::move(waiting));
}

std::optional<AlarmClock::Reply> AlarmClock::reply(const QString& text) {
    static const std::set<QString> filler{"di",  "nhe", "a",   "oi",  "orvane", "please",
                                          "the", "it",  "roi", "lai", "dum",    "giup"};
    static const std::set<QString> snoozing{"bao", "lai",  "snooze",  "ngu",  "them",
                                            "sau", "phut", "minutes", "five", "ten"};
    static const std::set<QString> stopping{"tat",  "stop", "dung",   "thoi", "ok",    "oke",
                                            "okay", "im",   "bao",    "thuc", "alarm", "chuong",
                                            "turn", "off",  "enough", "duoc"};
    auto words = Text::words(Text::fold(text));
    auto sentence = Text::joined(words, " ");
    std::erase_if(words, [](const QString& word) {
        bool isNumber = false;
        word.toLongLong(&isNumber);
        return isNumber || filler.contains(word);
    });
    auto areAll = [&](const std::set<QString>& known) {
        return std::ranges::all_of(words, [&](const QString& word) { return known.contains(word); });
    };
    bool asksSnooze = std::ranges::any_of(std::initializer_list<const char*>{"bao lai", "snooze", "ngu them"},
                                          [&](const char* phrase) { return sentence.contains(phrase); });
    if (asksSnooze && areAll(snoozing)) return Reply::snooze;
    if (!words.empty() && areAll(stopping)) return Reply::stop;
    return {};
}

// ---- Setting and cancelling

static void stopIfAmong(const std::vector<Alarm>& alarms, AlarmClock& clock) {
    auto ringing = clock.ringing().get();
    if (ringing && std::ranges::count(alarms, ringing->id, &Alarm::id)) clock.stop();
}

AlarmClock::Set AlarmClock::set(const QDateTime& at, const QString& label,
                                const std::vector<Alarm>& inPlaceOf) {
    auto waiting = without(inPlaceOf);
    auto same = std::ranges::find_if(waiting, [&](const Alarm& one) {
        return LocalTime::isSameMinute(one.at, at) && Text::fold(one.label) == Text::fold(label);
    });
    bool isNew = same == waiting.end();
    auto alarm = isNew ? Alarm{.id = QUuid::createUuid(), .at = at.toUTC(), .label = label} : *same;
    if (isNew) waiting.push_back(alarm);
    sort(waiting);
    change(std::move(waiting));
    stopIfAmong(inPlaceOf, *this);
    return {alarm, isNew};
}

void AlarmClock::cancel(const std::vector<Alarm>& alarms) {
    change(without(alarms));
    stopIfAmong(alarms, *this);
}

std::vector<Alarm> AlarmClock::without(const std::vector<Alarm>& alarms) const {
    auto waiting = m_alarms.get();
    std::erase_if(waiting,
                  [&](const Alarm& one) { return std::ranges::count(alarms, one.id, &Alarm::id) > 0; });
    return waiting;
}

void AlarmClock::change(std::vector<Alarm> waiting) {
    save(waiting);
    m_alarms.set(std::move(waiting));
    if (!m_ringing.get()) scheduleNext();
}

QString AlarmClock::normalizedLabel(const QString& label) {
    auto text = Text::fold(label);
    for (bool isShorter = true; isShorter;) {
        isShorter = false;
        for (QString prefix : {"⏰", "bao thuc", "alarm", "hen gio", "nhac", ":", "-", "the ", "my "}) {
            if (!text.startsWith(prefix)) continue;
            text = text.sliced(prefix.size()).trimmed();
            isShorter = true;
        }
    }
    return text;
}

std::vector<Alarm> AlarmClock::matching(const Wanted& wanted) const {
    auto id = wanted.id.trimmed().toUpper();
    auto label = Text::fold(wanted.label), normalized = normalizedLabel(wanted.label);
    if (id.isEmpty() && !wanted.at && label.isEmpty()) return {};
    auto alarms = m_alarms.get();
    if (auto ringing = m_ringing.get()) alarms.insert(alarms.begin(), *ringing);
    std::erase_if(alarms, [&](const Alarm& alarm) {
        if (!id.isEmpty()) return idText(alarm) != id && (id.size() < 6 || !idText(alarm).startsWith(id));
        if (wanted.at && !LocalTime::isSameMinute(alarm.at, *wanted.at)) return true;
        auto own = normalizedLabel(alarm.label);
        return !label.isEmpty() && !Text::fold(alarm.label).contains(label)
               && (own.isEmpty() || normalized.isEmpty()
                   || !(own.contains(normalized) || normalized.contains(own)));
    });
    return alarms;
}

void AlarmClock::end() {
    m_phase = Phase::over;
    m_timer.end();
    m_sound.end();
    m_waking.end();
    m_ringing.set({});
}

void AlarmClock::forgetAll() {
    end();
    m_missed.clear();
    m_alarms.set({});
}

} // namespace orvane
