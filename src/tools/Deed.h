// What a tool can have done, as far as a request can ask for it or an answer claim it.
#pragma once

#include <QString>

#include <optional>

namespace orvane {

enum class Deed {
    // A click, a key or a command, which can have done anything.
    act,
    // It stands in a field, a document or a file now.
    text,
    event,
    eventUpdate,
    reminder,
    alarm,
    alarmCancel,
    deletion,
    payment,
    volume,
    wifi,
    media,
    screenshot,
    fileWrite,
    shortcut,
    attachment,
    // An app or a page is open now, or is no more.
    opening,
    closing,
    // Something was read, so that things are known to stand as they do.
    looking,
    // It is remembered.
    memory,
    // A message, a letter or a call went out.
    sent,
    // It will be done at its time.
    later,
};

// By its name here, for what is written down: scripts of conversations. Nothing for any other word.
inline std::optional<Deed> deed(const QString& name) {
    static constexpr const char* names[] = {
        "act",         "text",      "event",    "eventUpdate", "reminder", "alarm",
        "alarmCancel", "deletion",  "payment",  "volume",      "wifi",     "media",
        "screenshot",  "fileWrite", "shortcut", "attachment",  "opening",  "closing",
        "looking",     "memory",    "sent",     "later"};
    for (int i = 0; i < int(std::size(names)); ++i) {
        if (name == names[i]) return Deed(i);
    }
    return {};
}

} // namespace orvane
