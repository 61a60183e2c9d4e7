// Secrets in memory only, for tests and developers' programs.
#pragma once

#include "platform/Secrets.h"

#include <map>
#include <mutex>

namespace orvane {

class MemorySecrets : public Secrets {
public:
    // `locked` lasts until `unlock`, which simulates that the person agrees.
    explicit MemorySecrets(bool locked = false) : m_locked(locked) {}

    std::optional<QByteArray> read(const Item& item) override {
        std::lock_guard lock(m_mutex);
        check();
        auto found = m_items.find(key(item));
        return found == m_items.end() ? std::nullopt : std::optional(found->second);
    }
    void write(const Item& item, const QByteArray& secret) override {
        std::lock_guard lock(m_mutex);
        check();
        m_items[key(item)] = secret;
    }
    void remove(const Item& item) override {
        std::lock_guard lock(m_mutex);
        check();
        m_items.erase(key(item));
    }
    void unlock() override {
        std::lock_guard lock(m_mutex);
        m_locked = false;
    }

    // Simulates a keychain that locks itself.
    void lock() {
        std::lock_guard lock(m_mutex);
        m_locked = true;
    }

private:
    static std::pair<QString, QString> key(const Item& item) { return {item.service, item.account}; }
    void check() const {
        if (m_locked) throw Failure(Failure::Kind::needsPerson, "The secrets are locked");
    }

    std::mutex m_mutex;
    bool m_locked;
    std::map<std::pair<QString, QString>, QByteArray> m_items;
};

} // namespace orvane
