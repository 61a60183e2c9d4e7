// The name for this build's data, its secrets and its place on the bus: "com.orvane.os" for the released program. A debug
// build has another name, so both can run side by side without sharing data.
#pragma once

#include <QString>

namespace orvane {

QString buildIdentifier();
// "0.1"
QString buildVersion();

} // namespace orvane
