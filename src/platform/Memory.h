// How much memory the computer has, and how much of it a program could have now. Any thread.
#pragma once

#include <QtGlobal>

#include <optional>

namespace orvane {

class Memory {
public:
    virtual ~Memory() = default;

    virtual qint64 physicalBytes() const = 0;
    // Free, and what the system would give up for us. Nothing when it does not tell.
    virtual std::optional<qint64> availableBytes() const = 0;
};

} // namespace orvane
