/*
 * Writes finished requests as lines of JSON and reads them back. append() normally adds one line
 * at the end; only when needsPruning() asks for it does it read the whole file and write back what
 * is still wanted. Both pruning and read() rely on recordOf(), which rejects a line if a required
 * value is missing or has the wrong type. lineOf() and recordOf() must therefore change together:
 * a newly required key would make earlier lines unreadable, and the next pruning would drop them.
 */
#include "foundation/RequestTraceFile.h"

#include "base/Files.h"
#include "base/JsonValue.h"

#include <QFile>

namespace orvane {

using Record = RequestTrace::Record;

constexpr qint64 keptMilliseconds = 7LL * 24 * 60 * 60 * 1000;
constexpr qint64 largeFile = 512'000;
constexpr qint64 firstLineWindow = 4096;

// The start is cut to whole seconds and tool titles are left out, so a record read back need not
// equal the one written.
static QByteArray lineOf(const Record& record) {
    JsonObject phases;
    for (const auto& [name, seconds] : record.phases) phases.set(name, seconds);
    JsonArray models, tools;
    for (const auto& model : record.models) {
        models.push_back(JsonObject{{"purpose", model.purpose},
                                    {"seconds", model.seconds},
                                    {"charsIn", model.charsIn},
                                    {"charsOut", model.charsOut}});
    }
    for (const auto& tool : record.tools) {
        tools.push_back(
            JsonObject{{"name", tool.name}, {"seconds", tool.seconds}, {"succeeded", tool.succeeded}});
    }
    JsonObject line{
        {"id", record.id},           {"started", record.started.toUTC().toString("yyyy-MM-ddTHH:mm:ssZ")},
        {"channel", record.channel}, {"phases", phases},
        {"models", models},          {"tools", tools},
        {"notes", record.notes},     {"outcome", record.outcome},
        {"seconds", record.seconds}};
    // Without a measurement the key is absent, which recordOf() accepts.
    if (auto memory = record.memory) {
        line.set("memory", JsonObject{{"footprintMB", memory->footprintMB},
                                      {"swapUsedMB", memory->swapUsedMB},
                                      {"pressure", memory->pressure}});
    }
    return JsonValue(line).toJson({.sortKeys = true, .escapeSlashes = true});
}

namespace {

// Reads values, and notes if one is missing or has the wrong type.
struct Reader {
    // Stays false after the first problem. Reading goes on with default values, and recordOf()
    // tests once at the end.
    bool complete = true;

    template <class T>
    T take(std::optional<T> value) {
        complete &= value.has_value();
        return value.value_or(T());
    }
    const JsonArray& list(const JsonValue& value) {
        // Static, because the function returns a reference. Callers can loop over the empty list
        // without a test of their own.
        static const JsonArray none;
        complete &= value.array() != nullptr;
        return value.array() ? *value.array() : none;
    }
    QDateTime date(const JsonValue& value) {
        auto date = QDateTime::fromString(take(value.stringValue()), "yyyy-MM-ddTHH:mm:ssZ");
        // Marks the parsed digits as UTC without shifting them, since lineOf() wrote them in UTC.
        // A conversion would move them by the local offset.
        date.setTimeSpec(Qt::UTC);
        complete &= date.isValid();
        return date;
    }
};

} // namespace

static std::optional<Record> recordOf(QByteArrayView line) {
    auto json = JsonValue::parse(line);
    if (!json) return std::nullopt;
    const auto& value = *json;

    Reader reader;
    Record record;
    record.id = reader.take(value["id"].stringValue());
    record.started = reader.date(value["started"]);
    record.channel = reader.take(value["channel"].stringValue());
    record.outcome = reader.take(value["outcome"].stringValue());
    record.seconds = reader.take(value["seconds"].doubleValue());
    for (const auto& note : reader.list(value["notes"])) {
        record.notes.push_back(reader.take(note.stringValue()));
    }
    for (const auto& model : reader.list(value["models"])) {
        record.models.push_back({.purpose = reader.take(model["purpose"].stringValue()),
                                 .seconds = reader.take(model["seconds"].doubleValue()),
                                 .charsIn = reader.take(model["charsIn"].intValue()),
                                 .charsOut = reader.take(model["charsOut"].intValue())});
    }
    for (const auto& tool : reader.list(value["tools"])) {
        record.tools.push_back({.name = reader.take(tool["name"].stringValue()),
                                .seconds = reader.take(tool["seconds"].doubleValue()),
                                .succeeded = reader.take(tool["succeeded"].boolValue())});
    }
    // An empty object is fine, but without an object the line is rejected at once.
    const auto* phases = value["phases"].object();
    if (!phases) return std::nullopt;
    for (const auto& [name, seconds] : *phases) record.phases[name] = reader.take(seconds.doubleValue());
    // Memory may be absent, but if it is there, all three numbers must be too, or the whole line
    // is rejected.
    if (const auto& memory = value["memory"]; !memory.isNull()) {
        record.memory = {.footprintMB = reader.take(memory["footprintMB"].intValue()),
                         .swapUsedMB = reader.take(memory["swapUsedMB"].intValue()),
                         .pressure = reader.take(memory["pressure"].intValue())};
    }
    if (!reader.complete) return std::nullopt;
    return record;
}

static bool isOld(const Record& record, const QDateTime& now) {
    // Age counts from the start of the request. A record of exactly seven days is still kept.
    return record.started.msecsTo(now) > keptMilliseconds;
}

// Looks at the size and the first line alone, so that an ordinary append need not read the whole
// file. Lines are added as requests end, so the first is among the oldest.
static bool needsPruning(const QString& path, const QDateTime& now) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return false;
    if (file.size() > largeFile) return true;
    auto start = file.read(firstLineWindow);
    // A first line that is damaged or longer than the window gives no record; then only the size
    // can ask for pruning.
    auto first = recordOf(start.left(start.indexOf('\n')));
    return first && isOld(*first, now);
}

void RequestTraceFile::append(const Record& record, const QString& path, QDateTime now) {
    try {
        auto line = lineOf(record);
        auto old = needsPruning(path, now) ? Files::read(path) : std::nullopt;
        // Also taken when pruning was due but the file gave no content.
        if (!old) return Files::appendLine(path, line);

        QByteArray kept;
        // Lines that are kept are copied byte for byte. Damaged lines go, and so does the empty
        // piece after the last line break, since neither gives a record.
        for (const auto& oldLine : old->split('\n')) {
            auto oldRecord = recordOf(oldLine);
            if (oldRecord && !isOld(*oldRecord, now)) kept += oldLine + '\n';
        }
        Files::write(path, kept + line + '\n');
    } catch (const Error&) {
        // The trace explains requests. A failure here must not disturb one.
    }
}

std::vector<Record> RequestTraceFile::read(const QString& path) {
    std::vector<Record> records;
    // A file that gives no content counts as empty text, whose single empty line gives no record.
    for (const auto& line : Files::read(path).value_or("").split('\n')) {
        if (auto record = recordOf(line)) records.push_back(std::move(*record));
    }
    return records;
}

} // namespace orvane
