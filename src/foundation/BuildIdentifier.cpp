#include "foundation/BuildIdentifier.h"

namespace orvane {

QString buildIdentifier() { return ORVANE_IDENTIFIER; }

} // namespace orvane
