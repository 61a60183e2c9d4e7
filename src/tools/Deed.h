// Something that a tool can have done, a request can ask for, or an answer can claim.
#pragma once

#include <QString>

#include <optional>

namespace orvane {

enum class Deed {
    // A click, a key or a command. It can have done anything.
    act,
    // A text was written into a field, a document or a file.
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
    // A file was written. A letter that became a document counts as written, too.
    fileWrite,
    shortcut,
    attachment,
    // An app or a page was opened or closed.
    opening,
    closing,
    // Something was read, so its state is known.
    looking,
    memory,
    // A message, a letter or a call went out.
    sent,
    // Something will be done at a set time.
    later,
};

// Finds a deed by its name here, as scripts of conversations write it.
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
