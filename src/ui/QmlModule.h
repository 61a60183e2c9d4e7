// The views of Orvane for an engine: `import Orvane` works from then on.
#pragma once

class QQmlEngine;

namespace orvane {

void addQmlModule(QQmlEngine& engine);

} // namespace orvane
