// The compute backends that language and speech models share.
#pragma once

namespace orvane {

// Call this just before the first model is loaded, not earlier: it opens the kernels for every kind of processor to
// choose among them. Later calls do nothing. Any thread.
void loadBackends();

} // namespace orvane
