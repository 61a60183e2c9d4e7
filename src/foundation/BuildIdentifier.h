// The name under which this build keeps its data and its secrets, and is found on the bus: "com.orvane.os" for what people
// run. A build for the debugger has another one and leaves theirs alone, though both may run side by side.
#pragma once

#include <QString>

namespace orvane {

QString buildIdentifier();
// "0.1"
QString buildVersion();

} // namespace orvane
