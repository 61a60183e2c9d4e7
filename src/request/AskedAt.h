// When the person asked. "In three minutes" counts from this moment, not from when the model has finished thinking.
#pragma once

#include <QDateTime>

namespace orvane {

struct AskedAt {
    // In the person's time zone.
    QDateTime moment;
};

} // namespace orvane
