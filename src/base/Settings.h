// The person's settings: typed values under keys ("orvane.language.mode"), kept in one JSON file. A missing
// key and a value of another type both read as absent. Any thread reads; the main thread writes.
//
//     bool muted = settings.boolean("orvane.voice.muted").value_or(false);
//     settings.set("orvane.voice.muted", true);
#pragma once

#include "base/JsonValue.h"
#include "base/Signal.h"

#include <QObject>

#include <mutex>

namespace orvane {

class Settings {
public:
    // Without a path, as in tests, nothing is stored. A damaged file is set aside, and everything reads as absent.
    explicit Settings(QString path = {});
    ~Settings();

    std::optional<QString> text(const QString& key) const;
    std::optional<bool> boolean(const QString& key) const;
    std::optional<qint64> integer(const QString& key) const;
    std::optional<double> number(const QString& key) const;
    std::optional<JsonValue> value(const QString& key) const;

    // Every reader sees the value at once. All changes of one turn of the event loop reach the disk together.
    void set(const QString& key, JsonValue value);
    void remove(const QString& key);
    // Every key that begins with the prefix.
    void removeAll(const QString& prefix);

    // The unreadable file of this start, if any. A safety switch without a value must then count as on.
    const std::optional<QString>& damagedFile() const { return m_damagedFile; }

    // Called with the key after its value is stored or removed.
    Subscription observe(std::function<void(const QString& key)> observer) const;

    // Writes what is not on the disk yet. Also done at the end.
    void flush();

private:
    void changed(const QString& key);

    QString m_path;
    std::optional<QString> m_damagedFile;
    mutable std::mutex m_mutex;
    JsonObject m_values;
    bool m_unsaved = false;
    Signal<QString> m_changed;
    // Deleting it also drops the queued flush.
    QObject m_turn;
};

} // namespace orvane
