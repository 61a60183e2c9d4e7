// A place for secrets, each under a service and an account: the desktop's keychain, or what stands in for it.
// The calls block until it has answered, so they come from a worker.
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
            // Locked; only the person can open it, and was not asked or said no.
            needsPerson,
            // This desktop has none.
            missing,
            failed,
        };
        Failure(Kind kind, const QString& description)
            : Error("secrets", int(kind), description), kind(kind) {}
        Kind kind;
    };

    virtual ~Secrets() = default;

    // Nothing when there is no such item. Like the two below it never prompts, and throws a Failure.
    virtual std::optional<QByteArray> read(const Item& item) = 0;
    // Adds the item or replaces its secret.
    virtual void write(const Item& item, const QByteArray& secret) = 0;
    virtual void remove(const Item& item) = 0;

    // Lets the desktop ask the person to open it, and returns once they have, or at once when it is open.
    // Throws a Failure when they did not.
    virtual void unlock() = 0;
};

} // namespace orvane
