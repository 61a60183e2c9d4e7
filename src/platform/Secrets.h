// Stores secrets by service and account, in the desktop's keychain or a substitute. The calls block until the keychain
// answers: call them from a worker.
#pragma once

#include "base/Error.h"

#include <QByteArray>

#include <optional>

namespace orvane {

class Secrets {
public:
    struct Item {
        QString service;
        QString account;
    };

    class Failure : public Error {
    public:
        enum class Kind {
            // The keychain is locked, and the person was not asked to unlock it or declined.
            needsPerson,
            // This desktop has no keychain.
            missing,
            failed,
        };
        Failure(Kind kind, const QString& description)
            : Error("secrets", int(kind), description), kind(kind) {}
        Kind kind;
    };

    virtual ~Secrets() = default;

    // Nothing when there is no such item. `read`, `write` and `remove` never prompt, and throw a Failure.
    virtual std::optional<QByteArray> read(const Item& item) = 0;
    virtual void write(const Item& item, const QByteArray& secret) = 0;
    virtual void remove(const Item& item) = 0;

    // Lets the desktop ask the person to unlock the keychain, and returns once it is open. Throws a Failure when they
    // decline.
    virtual void unlock() = 0;
};

} // namespace orvane
