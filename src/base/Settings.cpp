/*
 * Keeps the settings as a JSON object in memory and mirrors it to one file. Reads copy an entry
 * under the mutex. Changes are made under the same mutex, which is released before changed()
 * queues a flush on the event loop and tells the observers. The destructor writes what is still
 * unsaved.
 */
#include "base/Settings.h"

#include "base/Error.h"
#include "base/Files.h"

#include <QDebug>
#include <QFileInfo>

namespace orvane {

Settings::Settings(QString path) : m_path(std::move(path)) {
    if (m_path.isEmpty() || !QFileInfo::exists(m_path)) return;
    auto stored = JsonValue::parse(Files::read(m_path).value_or(""));
    // Valid JSON that is no object at its top, such as an array, is set aside like text that does
    // not parse.
    if (stored && stored->object()) {
        m_values = *stored->object();
    } else {
        m_damagedFile = Files::setAside(m_path);
    }
}

Settings::~Settings() { flush(); }

std::optional<JsonValue> Settings::value(const QString& key) const {
    std::lock_guard lock(m_mutex);
    auto* value = m_values.find(key);
    return value ? std::optional(*value) : std::nullopt;
}

std::optional<QString> Settings::text(const QString& key) const {
    // A missing key becomes a JSON null, which is no string, so it reads as absent. The getters
    // below work in the same way.
    return value(key).value_or(nullptr).stringValue();
}
std::optional<bool> Settings::boolean(const QString& key) const {
    return value(key).value_or(nullptr).boolValue();
}
std::optional<qint64> Settings::integer(const QString& key) const {
    return value(key).value_or(nullptr).intValue();
}
std::optional<double> Settings::number(const QString& key) const {
    return value(key).value_or(nullptr).doubleValue();
}

void Settings::set(const QString& key, JsonValue value) {
    {
        std::lock_guard lock(m_mutex);
        auto* existing = m_values.find(key);
        // Storing an equal value again neither writes the file nor calls the observers.
        if (existing && *existing == value) return;
        m_values.set(key, std::move(value));
    }
    // Called after the lock is gone: the mutex is not recursive, and an observer that reads a
    // setting locks it again.
    changed(key);
}

void Settings::remove(const QString& key) {
    {
        std::lock_guard lock(m_mutex);
        if (!m_values.remove(key)) return;
    }
    changed(key);
}

void Settings::removeAll(const QString& prefix) {
    std::vector<QString> keys;
    {
        std::lock_guard lock(m_mutex);
        // A copy of the keys, because remove() takes the mutex itself and changes the object.
        // Observers hear of each removed key separately.
        keys = m_values.keys();
    }
    for (const auto& key : keys) {
        if (key.startsWith(prefix)) remove(key);
    }
}

Subscription Settings::observe(std::function<void(const QString&)> observer) const {
    return m_changed.connect(std::move(observer));
}

void Settings::changed(const QString& key) {
    m_unsaved = true;
    // The first flush of a turn writes everything; the others find nothing left to do.
    QMetaObject::invokeMethod(
        &m_turn, [this] { flush(); }, Qt::QueuedConnection);
    m_changed.send(key);
}

void Settings::flush() {
    if (m_path.isEmpty() || !m_unsaved) return;
    m_unsaved = false;
    try {
        std::unique_lock lock(m_mutex);
        auto bytes = JsonValue(m_values).toJson({.sortKeys = true, .indented = true});
        // Readers wait while the text is built, but not for the disk.
        lock.unlock();
        Files::write(m_path, bytes + '\n');
    } catch (const Error& error) {
        // Lets a later flush try again; none is queued here.
        m_unsaved = true;
        qWarning().noquote() << "Settings not saved:" << error.description;
    }
}

} // namespace orvane
