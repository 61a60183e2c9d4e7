// A list in a file of our own: a JSON array with one object for each entry.
//
//     auto alarms = StoredList::read(file, readAlarm, write);
//     StoredList::save(file, alarms, write);
#pragma once

#include "base/Error.h"
#include "base/Files.h"
#include "base/JsonValue.h"

#include <QDebug>

namespace orvane::StoredList {

// Throws an Error; the old file is then untouched.
template <class Entry>
void save(const QString& file, const std::vector<Entry>& entries, JsonObject (*write)(const Entry&)) {
    JsonArray json;
    for (const auto& entry : entries) json.push_back(write(entry));
    auto text = JsonValue(json).toJson({.sortKeys = true, .escapeSlashes = true, .indented = true});
    Files::write(file, text + '\n');
}

// A damaged file is set aside, and its good entries are kept. `readEntry` gives nothing for a damaged one.
template <class Entry>
std::vector<Entry> read(const QString& file, std::optional<Entry> (*readEntry)(const JsonValue&),
                        JsonObject (*write)(const Entry&)) {
    std::vector<Entry> entries;
    auto bytes = Files::readOwn(file);
    if (!bytes) return entries;
    auto json = JsonValue::parse(*bytes).value_or(nullptr);
    auto* stored = json.array();
    for (const auto& one : stored ? *stored : JsonArray()) {
        if (auto entry = readEntry(one)) entries.push_back(std::move(*entry));
    }
    if (stored && entries.size() == stored->size()) return entries;
    Files::setAside(file);
    try {
        save(file, entries, write);
    } catch (const Error& error) {
        qWarning().noquote() << "Good entries not stored again:" << error.description;
    }
    return entries;
}

} // namespace orvane::StoredList
