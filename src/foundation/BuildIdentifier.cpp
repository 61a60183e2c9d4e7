#include "foundation/BuildIdentifier.h"

namespace orvane {

QString buildIdentifier() { return ORVANE_IDENTIFIER; }
QString buildVersion() { return ORVANE_VERSION; }

} // namespace orvane
