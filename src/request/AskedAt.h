// When the person asked. "In three minutes" counts from then, however long the model thinks.
#pragma once

#include <QDateTime>

namespace orvane {

struct AskedAt {
    // In their time zone.
    QDateTime moment;
};

} // namespace orvane
